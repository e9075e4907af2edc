import type { SkillErrorCode, SkillRefusal } from "../../contract";

export class SkillError extends Error {
  constructor(
    readonly code: SkillErrorCode,
    message: string,
    readonly folders?: string[],
  ) {
    super(message);
  }
}

const CANNOT_WRITE = ["EACCES", "EPERM", "EROFS", "ENOSPC", "EDQUOT"];

/** Turns a failure into the answer to a skill request. Its code tells Vantre's window which text to show. */
export function refusalOf(error: unknown): SkillRefusal {
  const { message, code = "" } = error as NodeJS.ErrnoException;
  if (error instanceof SkillError) return { error: message, code: error.code, folders: error.folders };
  return { error: message, code: CANNOT_WRITE.includes(code) ? "WRITE_FAILED" : "UNKNOWN" };
}
