import { LogCategory, logger } from "../../../core";

/** Keeps the first error until someone listens: a request can fail before its caller has set a handler. */
export function createErrorReplay() {
  let handler: ((error: unknown) => unknown) | undefined;
  let kept: { error: unknown } | undefined;

  const logFailure = (how: "threw" | "rejected") => (failure: unknown) =>
    logger.error(
      LogCategory.CHAT,
      `onError replay handler ${how}: ${failure instanceof Error ? failure.message : String(failure)}`,
    );

  return {
    report: (error: unknown): void => {
      if (handler) handler(error);
      else kept ??= { error };
    },
    listen: (next: (error: unknown) => unknown): void => {
      handler = next;
      if (!kept) return;
      const { error } = kept;
      kept = undefined;
      try {
        Promise.resolve(next(error)).catch(logFailure("rejected"));
      } catch (failure) {
        logFailure("threw")(failure);
      }
    },
  };
}
