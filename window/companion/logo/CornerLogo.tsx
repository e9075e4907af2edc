/*
 * Shows the companion's logo in the chat's corner and speaks the caption from the caption store.
 * When the store's speaking flag is raised, an effect joins a speech that the mounted logos share
 * through one module variable, and the end of that speech lowers the flag again. Meanwhile a frame
 * loop reads the loudness of the voice and moves the runes by it.
 */
import { useEffect, useRef } from "react";
import { useCompanionConfig } from "../../core";
import { useTranslation } from "../../i18n";
import { CloseIcon, IconButton, KeyboardIcon, SpeakerIcon, usePrefersReducedMotion } from "../../kit";
import { getSpeechLevel, speakText, stopSpeech } from "../../voice";
import { findTarget } from "../guide/uiTargets";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { useCompanionSessionStore } from "../session/sessionStore";
import styles from "./CornerLogo.module.css";
import { useCompanionCaptionStore } from "./captionStore";
import { everyFrame, TurningLogo } from "./TurningLogo";

const BREATHING_RUNES = [..."✦ᚷ✧ᛇ◇ᚱ⟁ᚠ✺ᛏ◈ᛞ"];

let speech: { isOver: Promise<boolean>; logos: number } | undefined;

/** Each visible chat has a logo, but a text is spoken only once. The speech stops when the last logo leaves. */
function joinSpeech(text: string, voiceName: string, onOver: () => void): () => void {
  // While a speech exists, a later logo joins it, and its own text and voice name are ignored.
  speech ??= { isOver: speakText(text, { voiceName }), logos: 0 };
  const joined = speech;
  joined.logos++;
  // A logo that has left must not lower the speaking flag, which may by then belong to a newer
  // text.
  let isCurrent = true;
  void joined.isOver.then(() => isCurrent && onOver());
  return () => {
    isCurrent = false;
    if (--joined.logos > 0) return;
    // With two logos the count goes 2, 1, 0, and the last one gets here. Without the reset, the
    // next text would join the old speech and stay silent.
    speech = undefined;
    stopSpeech();
  };
}

export function CornerLogo({ isShown }: { isShown: boolean }) {
  const { t } = useTranslation();
  const { text, speaking, setSpeaking } = useCompanionCaptionStore();
  const { muted, defaultVoice } = useCompanionConfig();
  const isVoiced = useCompanionSessionStore(({ mode }) => mode !== "text") && !muted;
  useEffect(() => {
    // A text is spoken only once, even if the chat renders again.
    if (!speaking) return;
    // Without a voice or a text the flag is lowered at once, since it hides the mode toggle.
    if (!isVoiced || !text) return setSpeaking(false);
    return joinSpeech(text, defaultVoice, () => setSpeaking(false));
  }, [text, speaking, isVoiced, defaultVoice, setSpeaking]);

  return (
    <div className={styles.corner} data-chat-corner inert={!isShown}>
      <VantreBreathing />
      <button
        type="button"
        className={styles.open}
        aria-label={text}
        title={text}
        onClick={() => findTarget("companion-sidebar-icon")?.click()}
      />
      {muted && (
        <span
          role="img"
          className={styles.muted}
          aria-label={t("common:companion.corner.muted")}
          title={t("common:companion.corner.muted")}
        >
          <CloseIcon size={12} />
        </span>
      )}
      {!muted && !speaking && (
        <span className={styles.toggle}>
          <IconButton
            data-testid="companion-mode-toggle"
            icon={isVoiced ? SpeakerIcon : KeyboardIcon}
            label={t(isVoiced ? "common:companion.corner.toText" : "common:companion.corner.toVoice")}
            onClick={() => {
              // The mode goes first, because the effect lowers a raised flag if it runs while the
              // mode is still text.
              void getCompanionSessionController().setMode(isVoiced ? "text" : "voice");
              setSpeaking(!isVoiced);
            }}
          />
        </span>
      )}
    </div>
  );
}

/**
 * Puts a rune on its own flat orbit. Index 5 gets a radius of 170 + 35 * 1 = 205 px, a height
 * factor of 0.35 + 0.1 * 5 = 0.85 and a speed of 0.16 radians a second, backwards because 5 is
 * odd.
 */
function placeRune({ style }: HTMLElement, index: number, seconds: number, swell: number): void {
  const wide = (170 + 35 * (index % 4)) * (1 + 0.18 * swell);
  const angle = 0.53 * index * Math.PI + seconds * (0.16 + 0.06 * (index % 5)) * (index % 2 ? -1 : 1);
  const [x, y] = [Math.cos(angle) * wide, Math.sin(angle) * wide * (0.35 + 0.1 * (index % 6))];
  const tilt = (index * 1.3 * Math.PI) / 12;
  const nearness = (Math.sin(angle) + 1) / 2;
  // The first rotation tilts the orbit, and the second undoes the tilt for the rune itself, which
  // stays upright.
  style.transform = `rotate(${tilt}rad) translate(${x}px, ${y}px) rotate(${-tilt}rad) scale(${0.55 + 0.55 * nearness})`;
  style.opacity = (0.35 + 0.65 * nearness).toFixed(2);
}

/** The turning logo with runes around it. It grows with the loudness of the voice. */
function VantreBreathing() {
  const stage = useRef<HTMLDivElement>(null);
  const isStill = usePrefersReducedMotion();
  useEffect(() => {
    const runes = [...(stage.current?.querySelectorAll("span") ?? [])];
    let level = 0;
    const draw = (time: number) => {
      const now = getSpeechLevel();
      // Rises fast and falls slowly: from 0 towards 1 a frame reaches 0.8, but from 1 towards 0 it
      // gets no lower than 0.85.
      level += (now > level ? 0.8 : 0.15) * (now - level);
      const swell = level ** 0.7;
      stage.current?.style.setProperty("--swell", swell.toFixed(2));
      for (const [index, rune] of runes.entries()) placeRune(rune, index, time / 1000, swell);
    };
    // Drawn once in any case, because with reduced motion no loop follows to place the runes.
    draw(0);
    return isStill ? undefined : everyFrame(draw);
  }, [isStill]);
  return (
    <div ref={stage} aria-hidden="true" className={styles.stage}>
      <div className={styles.aura} />
      <div className={styles.ring}>
        {BREATHING_RUNES.map((rune) => (
          <span key={rune}>{rune}</span>
        ))}
      </div>
      <TurningLogo step={0.03} className={styles.logo} />
    </div>
  );
}
