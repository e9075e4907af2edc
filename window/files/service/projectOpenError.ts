/**
 * Carries a failure code inside the error's message text and recovers it from whatever was caught,
 * with one marker format used for both writing and searching.
 */
const CODES = ["PROJECT_OPEN_BUSY", "PROJECT_OPEN_TIMEOUT", "PROJECT_GONE"] as const;
export type ProjectOpenErrorCode = (typeof CODES)[number];

const markerOf = (code: ProjectOpenErrorCode) => `[VANTRE_PROJECT_OPEN:${code}]`;

/** The message contains the code, because only an error's message is sent over the bridge. */
export class ProjectOpenError extends Error {
  override readonly name = "ProjectOpenError";

  constructor(
    readonly code: ProjectOpenErrorCode,
    detail: string,
  ) {
    super(`${markerOf(code)} ${detail}`);
  }
}

/**
 * Prefers a known `code` field, then a marker in the text, and last takes ENOENT as a project
 * that's gone. Null means that none of these matched.
 */
export function parseProjectOpenErrorCode(error: unknown): ProjectOpenErrorCode | null {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  const text = typeof error === "string" ? error : String(message ?? "");
  return (
    CODES.find((known) => known === code) ??
    CODES.find((known) => text.includes(markerOf(known))) ??
    (text.includes("ENOENT") ? "PROJECT_GONE" : null)
  );
}
