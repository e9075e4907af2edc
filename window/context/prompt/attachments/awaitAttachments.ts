import { LogCategory, logger } from "../../../core";

const MEDIA_RESOLUTION_TIMEOUT_MS = 120_000;

/** Waits for all files of a message. A file that fails is left out, but a timeout fails the whole message. */
export async function awaitAttachments<Result>(
  promises: readonly Promise<Result>[],
  label: string,
): Promise<Result[]> {
  if (promises.length === 0) return [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    const seconds = MEDIA_RESOLUTION_TIMEOUT_MS / 1000;
    timer = setTimeout(
      () => reject(new Error(`${label}: media resolution timed out after ${seconds}s`)),
      MEDIA_RESOLUTION_TIMEOUT_MS,
    );
  });
  try {
    const settled = await Promise.race([Promise.allSettled(promises), limit]);
    return settled.flatMap((result, index) => {
      if (result.status === "fulfilled") return [result.value];
      const reason = result.reason instanceof Error ? result.reason.message : String(result.reason);
      logger.warn(LogCategory.CHAT, `Attachment failed for ${label} ${index}: ${reason}`);
      return [];
    });
  } finally {
    clearTimeout(timer);
  }
}
