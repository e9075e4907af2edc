import { isRecord, type RestartCheck } from "../../../contract";
import { i18n } from "../../i18n";
import { type AuthState, type RestartWork, skippedState } from "./state";

type SetState = (change: Partial<AuthState>) => void;

const WORK_COUNTS = ["generations", "terminals", "backgroundTasks", "unsavedFiles"] as const;

const isRestartWork = (value: unknown): value is RestartWork =>
  isRecord(value) && WORK_COUNTS.every((count) => typeof value[count] === "number");

/**
 * Makes the host work with or without an account. That may need a restart, and the user is asked first if it
 * would stop running work. Returns whether the new mode is active already.
 */
async function setSignInSkippedWithRestart(
  set: SetState,
  skipped: boolean,
  confirmed: boolean,
): Promise<boolean> {
  let answer: RestartCheck;
  try {
    const unsavedFiles = window.hostAPI?.getUnsavedFiles().length ?? 0;
    answer = await window.authAPI.setSignInSkipped(skipped, { confirmed, unsavedFiles });
  } catch {
    set({ error: i18n.t("common:auth.requestFailed") });
    return false;
  }
  if (isRecord(answer) && isRestartWork(answer.needsConfirmation))
    set({ pendingRestart: { skipped, work: answer.needsConfirmation } });
  if (answer === "relaunching") set({ authState: "loading", error: null });
  return answer === "active";
}

export async function switchSignInMode(set: SetState, skipped: boolean, confirmed = false): Promise<void> {
  if (await setSignInSkippedWithRestart(set, skipped, confirmed))
    set(skipped ? skippedState() : { authState: "unauthenticated", error: null });
}
