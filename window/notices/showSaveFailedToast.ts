import { i18n } from "../i18n";
import { useNotificationQueueStore } from "./notificationQueueStore";

/** Passed instead of a path when none of several files could be saved. */
export const ALL_FILES = "all files";

const REASONS = [
  ["changed", /changed (since|meanwhile)|another window/i],
  ["noRights", /EACCES|EPERM|EROFS/],
  ["notAFile", /EISDIR|ENOTDIR|EEXIST/],
  ["diskFull", /ENOSPC|EDQUOT/],
] as const;

/** Names the file and, if known, the reason. */
export function saveFailedText(path: string, error?: unknown): string {
  const name = path === ALL_FILES ? i18n.t("chat:saving.allFiles") : path.split(/[/\\]/).pop();
  const known = REASONS.find(([, pattern]) => pattern.test(String(error ?? "")));
  if (!known) return i18n.t("chat:saving.failed", { name });
  return i18n.t("chat:saving.failedBecause", { name, reason: i18n.t(`chat:saving.${known[0]}`) });
}

export const showSaveFailedToast = (path: string, error?: unknown): void =>
  void useNotificationQueueStore.getState().showTransientError(saveFailedText(path, error));
