/*
 * Shows the current effort on a button and opens a menu with the efforts that the model allows.
 * The choices come from the model's capabilities, either as an on-off switch or as a list of
 * levels. Only the open state is kept here: the caller passes the effort and receives a new one
 * through onChoose. The checked choice takes the focus when the menu opens, and the arrow keys
 * move on from there.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import type { ProviderModel, ReasoningEffort } from "../../../contract";
import { type TextKey, useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import { FloatingList } from "./FloatingList";
import styles from "./ReasoningControl.module.css";
import triggerStyles from "./Trigger.module.css";

interface ReasoningControlProps {
  model: ProviderModel;
  effort: ReasoningEffort;
  condensed: boolean;
  onChoose: (effort: ReasoningEffort) => void;
}

/**
 * Sets the order in the menu, whatever order the model lists its efforts in. An effort missing
 * here isn't offered, even if the model allows it.
 */
const REASONING_EFFORT_ORDER = ["max", "xhigh", "high", "medium", "low", "none"] as const;
const USUAL_EFFORTS: ReasoningEffort[] = ["high", "medium", "low"];

interface Choice {
  effort: ReasoningEffort;
  label: TextKey;
  subtitle: TextKey;
}

const SWITCH: Choice[] = [
  { effort: "on", label: "chat:reasoning.on", subtitle: "chat:reasoning.onSubtitle" },
  { effort: "off", label: "chat:reasoning.off", subtitle: "chat:reasoning.offSubtitle" },
];

const SWITCH_LABELS = { on: "chat:reasoning.reasoningOn", off: "chat:reasoning.reasoningOff" } as const;
const SHORT_SWITCH_LABELS = { on: "chat:reasoning.on", off: "chat:reasoning.off" } as const;

/**
 * An on-off model gets the switch, whatever efforts it lists. For others, a missing or empty list
 * means the usual three. A model that lists low and max gets max first, then low.
 */
const choicesOf = ({ capabilities }: ProviderModel): Choice[] => {
  if (capabilities?.reasoningType === "on-off") return SWITCH;
  const listed = capabilities?.allowedReasoningEfforts;
  const allowed = listed?.length ? listed : USUAL_EFFORTS;
  // The menu puts a dash before subtitles whose key contains ".effort.", so renaming these keys
  // would also change how the choices look.
  return REASONING_EFFORT_ORDER.filter((effort) => allowed.includes(effort)).map((effort) => ({
    effort,
    label: `chat:reasoning.effort.${effort}.label`,
    subtitle: `chat:reasoning.effort.${effort}.subtitle`,
  }));
};

export function ReasoningControl({ model, effort, condensed, onChoose }: ReasoningControlProps) {
  const { t } = useTranslation();
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const shown = condensed ? SHORT_SWITCH_LABELS : SWITCH_LABELS;
  // On and off have translated labels. A level is shown by its own name: high becomes "High", or
  // just "H" if condensed.
  const label =
    effort === "on" || effort === "off"
      ? t(shown[effort])
      : effort.charAt(0).toUpperCase() + (condensed ? "" : effort.slice(1));

  return (
    <>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        className={triggerStyles.trigger}
        onClick={() => setOpen(!isOpen)}
      >
        {label}
        <ChevronDownIcon size={12} className={triggerStyles.chevron} />
      </button>
      {isOpen && (
        <FloatingList trigger={trigger} role="menu" aria-label={label} onClose={close}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys go through its buttons */}
          <div className={styles.choices} onKeyDown={moveAmongButtons}>
            {choicesOf(model).map((choice) => (
              <button
                key={choice.effort}
                type="button"
                role="menuitemradio"
                aria-checked={choice.effort === effort}
                // biome-ignore lint/a11y/noAutofocus: the list was opened to choose from it
                autoFocus={choice.effort === effort}
                className={styles.choice}
                onClick={() => {
                  // The menu doesn't close by itself after a choice, as a click inside it isn't a
                  // click elsewhere.
                  onChoose(choice.effort);
                  close();
                }}
              >
                <span>{t(choice.label)}</span>
                <span className={styles.subtitle}>
                  {choice.subtitle.includes(".effort.") && "- "}
                  {t(choice.subtitle)}
                </span>
              </button>
            ))}
          </div>
        </FloatingList>
      )}
    </>
  );
}

function moveAmongButtons(event: KeyboardEvent<HTMLElement>): void {
  // Other keys have no step and pass on untouched, so that Escape and Tab still reach
  // FloatingList, which closes the menu.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll("button")];
  const focused = buttons.indexOf(document.activeElement as HTMLButtonElement);
  // Wraps around at both ends. With three buttons, down from the last gives (2 + 1) % 3 = 0, the
  // first; up from the first gives -1, which at() counts from the end, so the last gets the focus.
  buttons.at((focused + step) % buttons.length)?.focus();
}
