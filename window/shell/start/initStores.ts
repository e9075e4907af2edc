import { getErrorMessage, LogCategory, logger } from "../../core";
import { START_STEPS } from "../features/startSteps";

export type WindowRole = "main" | "routine-executor" | "dictation";

export interface StartStep {
  begin: () => void;
  /** the kinds of page in which the step runs */
  roles: readonly WindowRole[];
  /** the log message if the step throws */
  failure: string;
  level?: "warn";
}

export function windowRole(): WindowRole {
  if (window.routinesAPI.isExecutorWindow) return "routine-executor";
  return window.hostAPI.globalDictation.isDictationWindow ? "dictation" : "main";
}

/** Runs all steps for this kind of page, even if one of them fails. */
export function initStores(role: WindowRole): void {
  for (const { begin, roles, failure, level = "error" } of START_STEPS) {
    try {
      if (roles.includes(role)) begin();
    } catch (error) {
      logger[level](LogCategory.CHAT, `${failure}: {}`, getErrorMessage(error));
    }
  }
}
