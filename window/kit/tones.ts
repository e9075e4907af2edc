/*
 * Maps each tone to a theme variable and passes the chosen one to style sheets in `--tone`. For
 * example, "error" gives `var(--vantre-unifiedUi-errorText)`.
 */
import type { CSSProperties } from "react";

const COLOURS = {
  neutral: "settingsColors-textSecondary",
  accent: "unifiedUi-accentText",
  info: "unifiedUi-infoAccentText",
  success: "unifiedUi-successText",
  warning: "unifiedUi-warningText",
  error: "unifiedUi-errorText",
  project: "mcpScope-project",
  local: "mcpScope-local",
  user: "mcpScope-user",
  default: "mcpScope-default",
  bundled: "skillScope-bundled",
};

/**
 * Follows the keys above, so a new entry there also allows a new tone.
 */
export type Tone = keyof typeof COLOURS;

/** Style sheets derive backgrounds, borders and text colours from `--tone`. */
export const toneStyle = (tone: Tone) => ({ "--tone": `var(--vantre-${COLOURS[tone]})` }) as CSSProperties;
