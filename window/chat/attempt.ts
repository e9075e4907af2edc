import { LogCategory, logger } from "../core";

export async function attempt<T>(what: string, task: () => Promise<T>, fallback: T): Promise<T> {
  try {
    return await task();
  } catch (error) {
    logger.error(LogCategory.CHAT, `${what}: {}`, String(error));
    return fallback;
  }
}

/** Runs a step at once. A failure doesn't reach the caller. It's logged if there is a `failureText`. */
export async function attemptStep(
  step: () => unknown,
  failureText?: string,
  category: LogCategory = LogCategory.CHAT_STORE,
): Promise<void> {
  try {
    await step();
  } catch (error) {
    if (failureText) logger.warn(category, `${failureText} {}`, String(error));
  }
}
