import type { GitError, GitErrorCode, GitResult } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { i18n, type TextKey } from "../../i18n";

/** Turns a call that failed before it reached git into a normal git error. */
export const runGitCall = <Data>(call: Promise<GitResult<Data>>): Promise<GitResult<Data>> =>
  call.catch((error) => ({ ok: false, code: "GIT_FAILED", message: getHostErrorMessage(error) }));

/** Errors for which git's own message is shown too, because our text doesn't explain enough. */
const WITH_GITS_WORDS: GitErrorCode[] = [
  "GIT_FAILED",
  "CONFLICTS",
  "NOTHING_TO_DO",
  "PARTIAL_WRITE",
  "REMOTE_FAILED",
];

/** The text for a write that failed. */
export function formatSourceControlError({ code, message }: GitError): string {
  const text = i18n.t(`common:sourceControl.error.${code}`);
  const separator = message.includes("\n") ? "\n" : " ";
  return message && WITH_GITS_WORDS.includes(code) ? text + separator + message : text;
}

const READ_ERRORS: Partial<Record<GitErrorCode, TextKey>> = {
  NOT_A_REPO: "common:sourceControl.notARepo",
  GIT_MISSING: "common:sourceControl.gitMissing",
  TIMEOUT: "common:sourceControl.timedOut",
  TOO_LARGE: "common:sourceControl.tooLarge",
};

/** The text for a read that failed. */
export function readErrorText({ code, message }: GitError): string {
  const text = i18n.t(READ_ERRORS[code] ?? "common:sourceControl.loadFailed");
  return code === "GIT_FAILED" && message ? `${text}\n${message}` : text;
}

type Area = "repo" | "working" | "commits" | "patch" | "repositories" | "busy" | "remoteBusy";

const tokens = new Map<Area, object>();

/** Starts a load. The returned function returns true until a later load of the same area starts. */
export function beginLoad(area: Area): () => boolean {
  const token = {};
  tokens.set(area, token);
  return () => tokens.get(area) === token;
}

/** Drops the results of all running loads except `kept`, after a change of project or repository. */
export function invalidateOtherLoads(kept?: Area): void {
  for (const area of tokens.keys()) if (area !== kept) tokens.delete(area);
}
