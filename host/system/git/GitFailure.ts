import { stripVTControlCharacters } from "node:util";
import type { GitErrorCode, GitResult } from "../../../contract";

/** Addresses in git's messages may hold a user's name and token. */
const withoutCredentials = (text: string): string => text.replace(/(:\/\/)[^/\s]*@/g, "$1");

/** Longer messages lose their beginning, since the end of a git hook's output says what went wrong. */
const LONGEST_MESSAGE = 8000;

export class GitFailure extends Error {
  constructor(
    readonly code: GitErrorCode,
    message = "",
  ) {
    const end = stripVTControlCharacters(message.trim().slice(-2 * LONGEST_MESSAGE));
    super(withoutCredentials(end).slice(-LONGEST_MESSAGE));
  }
}

export async function toGitResult<Data>(work: () => Promise<Data>): Promise<GitResult<Data>> {
  try {
    return { ok: true, data: await work() };
  } catch (error) {
    const code = error instanceof GitFailure ? error.code : "GIT_FAILED";
    return { ok: false, code, message: (error as Error).message };
  }
}
