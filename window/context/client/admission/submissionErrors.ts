/** Explains why a message didn't get its turn. */
export class DesktopSubmissionError extends Error {
  override name = "DesktopSubmissionError";
  constructor(
    message: string,
    readonly code: string,
    readonly originalError?: unknown,
  ) {
    super(message);
  }
}

/** Whether the message no longer needs a turn: it was taken back, or sent into the running turn. */
export const isDesktopSubmissionCancelled = (error: unknown): boolean =>
  error instanceof DesktopSubmissionError &&
  ["DESKTOP_SUBMISSION_CANCELLED", "DESKTOP_SUBMISSION_WITHDRAWN"].includes(error.code);
