import type { GitError, GitErrorCode, GitResult } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { i18n, type TextKey } from "../../i18n";

/** A call that never reached git fails like one that did. */
export const runGitCall = <Data>(call: Promise<GitResult<Data>>): Promise<GitResult<Data>> =>
  call.catch((error) => ({ ok: false, code: "GIT_FAILED", message: getHostErrorMessage(error) }));

/** Failures that only git's own words explain; the texts of all others say enough. */
const WITH_GITS_WORDS: GitErrorCode[] = [
  "GIT_FAILED",
  "CONFLICTS",
  "NOTHING_TO_DO",
  "PARTIAL_WRITE",
  "REMOTE_FAILED",
];

/** Why a write failed. */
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

/** Why a read failed. */
export function readErrorText({ code, message }: GitError): string {
  const text = i18n.t(READ_ERRORS[code] ?? "common:sourceControl.loadFailed");
  return code === "GIT_FAILED" && message ? `${text}\n${message}` : text;
}

type Area = "repo" | "working" | "commits" | "patch" | "repositories" | "busy" | "remoteBusy";

const tokens = new Map<Area, object>();

/** Begins a load. Answers a test of whether its answer still counts: a later load of the area overtakes it. */
export function beginLoad(area: Area): () => boolean {
  const token = {};
  tokens.set(area, token);
  return () => tokens.get(area) === token;
}

/** After a change of project or repository, no answer that is on its way counts. */
export function invalidateOtherLoads(kept?: Area): void {
  for (const area of tokens.keys()) if (area !== kept) tokens.delete(area);
}
