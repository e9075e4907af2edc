/*
 * Turns counts of work into one line of translated sentences, in the order of a fixed table for
 * each way of ending.
 */
import type { TextKey, Translate } from "../../i18n";

/**
 * Quit has no text for unsavedFiles, so that count is ignored there. A missing or zero count gives
 * no sentence; if none is left, the result is an empty string.
 */
type Work = "generations" | "terminals" | "backgroundTasks" | "unsavedFiles";

/** in the order in which they are shown */
const TEXTS: Record<"quit" | "restart", [kind: Work, text: TextKey][]> = {
  quit: [
    ["generations", "common:appMenu.quitBody"],
    ["terminals", "common:appMenu.quitTerminals"],
    ["backgroundTasks", "common:appMenu.quitBackgroundTasks"],
  ],
  restart: [
    ["generations", "common:auth.restartGenerations"],
    ["terminals", "common:auth.restartTerminals"],
    ["backgroundTasks", "common:auth.restartBackgroundTasks"],
    ["unsavedFiles", "common:auth.restartUnsavedFiles"],
  ],
};

/** Sentences that describe the work which would be interrupted. */
export const workTexts = (
  t: Translate,
  end: "quit" | "restart",
  work: Partial<Record<Work, number>>,
): string =>
  TEXTS[end]
    .filter(([kind]) => work[kind])
    .map(([kind, text]) => t(text, { count: work[kind] }))
    .join(" ");
