/*
 * Shows a change's explanation beside the pointer, or moving dots until its text arrives. The box
 * is first rendered hidden, because its size must be known before it can be placed; the layout
 * effect then measures it and sets the place before the browser paints.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useTranslation } from "../../i18n";
import styles from "./DiffExplanationTooltip.module.css";

interface DiffExplanationTooltipProps {
  isVisible: boolean;
  explanation: string;
  /** the pointer's place in the window */
  cursorPosition: { x: number; y: number } | null;
}

const GAP = 10;

/** The explanation of a change. It appears above the pointer, or below it near the window's top. */
export function DiffExplanationTooltip({
  isVisible,
  explanation,
  cursorPosition,
}: DiffExplanationTooltipProps) {
  const { t } = useTranslation();
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top?: number; bottom?: number } | null>(null);
  const isShown = isVisible && cursorPosition !== null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer text needs a new place
  useLayoutEffect(() => {
    if (!isShown || !box.current) return setPlace(null);
    const { offsetHeight, offsetWidth } = box.current;
    const { x, y } = cursorPosition;
    // Keeps the box inside the window: with a width of 1000, a box of 300 and a pointer at 900,
    // left is 690.
    const left = Math.max(GAP, Math.min(x, window.innerWidth - offsetWidth - GAP));
    const fitsAbove = y - offsetHeight - GAP >= 0;
    // Above the pointer, the box is fixed by its bottom edge, so text that is still growing pushes
    // it upwards and not over the pointer.
    setPlace(fitsAbove ? { left, bottom: window.innerHeight - y + GAP } : { left, top: y + GAP });
  }, [isShown, cursorPosition, explanation === ""]);

  if (!isShown) return null;
  return createPortal(
    <div
      ref={box}
      role="tooltip"
      className={`${styles.tooltip} ${explanation ? styles.grown : ""}`}
      style={place ?? { visibility: "hidden" }}
    >
      <strong>{t("common:diff.explanation")}</strong>{" "}
      {explanation || (
        <span className={styles.dots}>
          <i />
          <i />
          <i />
        </span>
      )}
    </div>,
    document.body,
  );
}
