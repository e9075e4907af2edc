import { LogCategory, logger } from "../../../core";

const logFailure = (how: "threw" | "rejected") => (failure: unknown) =>
  logger.error(
    LogCategory.CHAT,
    `onError replay handler ${how}: ${failure instanceof Error ? failure.message : String(failure)}`,
  );

/**
 * Keeps the first error until a handler is set, since a request can fail before its caller has set one. An error in
 * the handler itself is only logged, so that the request can still end.
 */
export function createErrorReplay() {
  let handler: ((error: unknown) => unknown) | undefined;
  let kept: { error: unknown } | undefined;

  function report(error: unknown): void {
    if (!handler) {
      kept ??= { error };
      return;
    }
    try {
      Promise.resolve(handler(error)).catch(logFailure("rejected"));
    } catch (failure) {
      logFailure("threw")(failure);
    }
  }

  return {
    report,
    listen: (next: (error: unknown) => unknown): void => {
      handler = next;
      if (!kept) return;
      const { error } = kept;
      kept = undefined;
      report(error);
    },
  };
}
