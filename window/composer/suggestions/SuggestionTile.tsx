/*
 * A button with an icon and a short label that shows its prompt in a tooltip, so the user can read
 * what a click will write.
 */
import type { ReactNode } from "react";
import { Tooltip } from "../../kit";
import styles from "./EmptyChat.module.css";

interface SuggestionTileProps {
  icon: ReactNode;
  label: string;
  /** the text that a click writes into the composer */
  prompt: string;
  isLoading?: boolean;
  onClick(): void;
  "data-testid"?: string;
}

/**
 * Longest prompt text in the tooltip, not counting the ellipsis.
 */
const TOOLTIP_CHARS = 280;

/**
 * Trims first, so outer blank space doesn't use up the limit: 300 characters become 280 and "…",
 * while exactly 280 stay whole. The click still writes the full prompt.
 */
function clampSuggestionTooltip(prompt: string): string {
  const text = prompt.trim();
  return text.length > TOOLTIP_CHARS ? `${text.slice(0, TOOLTIP_CHARS)}…` : text;
}

/**
 * What remains in `button`, the click handler and the test id, goes straight to the element.
 */
export const SuggestionTile = ({ icon, label, prompt, isLoading, ...button }: SuggestionTileProps) => (
  <Tooltip
    direction="top"
    delay={500}
    content={clampSuggestionTooltip(prompt)}
    wrapperStyles={{ display: "flex", lineHeight: "inherit" }}
  >
    <button type="button" className={styles.tile} {...button}>
      <span className={styles.icon}>{icon}</span>
      <span className={styles.label}>{label}</span>
      {isLoading && <span className={styles.shimmer} aria-hidden="true" data-testid="shortcut-shimmer" />}
    </button>
  </Tooltip>
);
