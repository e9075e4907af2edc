import { LogCategory, logger } from "../../../core";
import type { StreamDelta } from "./types";

const BATCH_MS = 100;

/** Passes on pieces of text at most every 100 ms, so that a view isn't redrawn for each word. */
export function createDeltaBatches() {
  let consumer: (deltas: StreamDelta[]) => unknown = () => {};
  let pending: StreamDelta[] = [];
  let handedOverAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Resolves when the consumer has finished with the pieces. */
  async function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    if (pending.length === 0) return;
    const deltas = pending;
    pending = [];
    handedOverAt = performance.now();
    try {
      await consumer(deltas);
    } catch (error) {
      logger.error(LogCategory.CHAT, "Error in delta callback: {}", String(error));
    }
  }

  return {
    setConsumer: (next: typeof consumer): void => {
      consumer = next;
    },
    add: ({ type, text }: StreamDelta): void => {
      const last = pending.at(-1);
      if (last?.type === type) last.text += text;
      else pending.push({ type, text });
      const wait = handedOverAt + BATCH_MS - performance.now();
      if (wait <= 0) void flush();
      else timer ??= setTimeout(flush, wait);
    },
    flush,
    drop: (): void => {
      clearTimeout(timer);
      timer = undefined;
      pending = [];
    },
  };
}
