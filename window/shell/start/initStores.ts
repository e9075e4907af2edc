import { getErrorMessage, LogCategory, logger } from "../../core";
import { START_STEPS } from "../features/startSteps";

export type WindowRole = "main" | "routine-executor" | "dictation";

export interface StartStep {
  begin: () => void;
  /** the kinds of page that it runs in */
  roles: readonly WindowRole[];
  /** what the log says when it throws */
  failure: string;
  level?: "warn";
}

export function windowRole(): WindowRole {
  if (window.routinesAPI.isExecutorWindow) return "routine-executor";
  return window.hostAPI.globalDictation.isDictationWindow ? "dictation" : "main";
}

/** Takes every step, also after one that failed. */
export function initStores(role: WindowRole): void {
  for (const { begin, roles, failure, level = "error" } of START_STEPS) {
    try {
      if (roles.includes(role)) begin();
    } catch (error) {
      logger[level](LogCategory.CHAT, `${failure}: {}`, getErrorMessage(error));
    }
  }
}
