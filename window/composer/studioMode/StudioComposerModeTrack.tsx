/*
 * A two-way switch that behaves as a radio group: the parent owns the value, and clicks and arrow
 * keys only report the wanted mode through `onChange`. The position of a mode in `MODES` decides
 * its button, the place of the sliding thumb and the next mode for the arrow keys. Only the
 * checked button is in the tab order, so Tab enters the group once and the arrows move within it.
 */
import { type KeyboardEvent, useRef } from "react";
import type { StudioMode } from "../../chat";
import { useTranslation } from "../../i18n";
import { ChatIcon, FileIcon, type Icon, Tooltip } from "../../kit";
import styles from "./StudioComposerModeTrack.module.css";

/**
 * The order is the order on screen. The thumb moves by 100% of its own width per entry, so it is
 * at 0% for "chat" and at 100% for "coworker".
 */
const MODES: readonly [mode: StudioMode, icon: Icon][] = [
  ["chat", ChatIcon],
  ["coworker", FileIcon],
];
/**
 * Direction for each arrow key. No entry may be 0, since `selectByKey` takes a falsy step as a key
 * that isn't its own.
 */
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

interface StudioComposerModeTrackProps {
  value: StudioMode;
  onChange(mode: StudioMode): void;
  /** shows only icons */
  isCondensed: boolean;
  /** shakes once to get the user's attention */
  isShaking?: boolean;
  /**
   * Called only when an animation of the track itself ends; those that bubble up from its children
   * are ignored.
   */
  onShakeEnd?(): void;
  /**
   * Blocks changes by click and key, but the buttons aren't disabled natively, so they can still
   * be focused and the tooltip can explain the lock.
   */
  disabled?: boolean;
}

/** Lets the user choose what a chat is for: answers in the conversation, or building a file. */
export function StudioComposerModeTrack({
  value,
  onChange,
  isCondensed,
  isShaking = false,
  onShakeEnd,
  disabled = false,
}: StudioComposerModeTrackProps) {
  const { t } = useTranslation();
  const track = useRef<HTMLDivElement>(null);
  const active = MODES.findIndex(([mode]) => mode === value);

  const selectByKey = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    if (!step) return;
    // Comes before the check for `disabled`, so that the arrow keys don't scroll the page from a
    // locked track either.
    event.preventDefault();
    if (disabled) return;
    // Wraps at both ends. Adding the length keeps the sum from going negative: from index 0,
    // ArrowLeft gives (0 - 1 + 2) % 2 = 1.
    const next = (active + step + MODES.length) % MODES.length;
    onChange(MODES[next][0]);
    // The focus follows the choice, as is usual in a radio group. This relies on the buttons
    // standing in the order of `MODES`.
    track.current?.querySelectorAll("button")[next]?.focus();
  };

  return (
    <div
      ref={track}
      role="radiogroup"
      aria-label={t("chat:input.studioMode.ariaLabel")}
      aria-disabled={disabled || undefined}
      className={styles.track}
      data-shaking={isShaking || undefined}
      onKeyDown={selectByKey}
      onAnimationEnd={(event) => event.target === event.currentTarget && onShakeEnd?.()}
    >
      <span className={styles.thumb} style={{ translate: `${active * 100}%` }} />
      {MODES.map(([mode, ModeIcon]) => {
        const label = t(`chat:input.studioMode.${mode}.label`);
        return (
          <Tooltip
            key={mode}
            direction="top"
            content={
              disabled
                ? t("chat:input.studioMode.lockedDescription")
                : t(`chat:input.studioMode.${mode}.description`)
            }
          >
            {/* biome-ignore lint/a11y/useSemanticElements: a button with an icon in a group */}
            <button
              type="button"
              role="radio"
              aria-checked={mode === value}
              aria-label={label}
              tabIndex={mode === value ? 0 : -1}
              className={styles.mode}
              onClick={() => !disabled && onChange(mode)}
            >
              <ModeIcon size={14} />
              {!isCondensed && (
                <span className={styles.label} data-label={label}>
                  {label}
                </span>
              )}
            </button>
          </Tooltip>
        );
      })}
    </div>
  );
}
