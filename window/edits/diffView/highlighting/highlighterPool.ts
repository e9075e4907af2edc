/*
 * Spreads texts over a fixed set of workers and matches their answers to the callers by id, since
 * answers from different workers can arrive in any order. Ending the pool also settles the
 * requests that are still open.
 */
import type { Token } from "../lineHtml";

export interface HighlightRequest {
  id: number;
  text: string;
  language: string;
}
export interface HighlightAnswer {
  id: number;
  lines: Token[][];
}

const HIGHLIGHTER_POOL_SIZE = 3;

/** Colours code outside the window's main thread. */
export interface HighlighterPool {
  highlight(text: string, language: string): Promise<Token[][]>;
  end(): void;
}

export function createHighlighterPool(
  createWorker: () => Worker = () =>
    new Worker(new URL("./highlightWorker.ts", import.meta.url), { type: "module" }),
): HighlighterPool {
  const waiting = new Map<number, (lines: Token[][]) => void>();
  let count = 0;
  const workers = Array.from({ length: HIGHLIGHTER_POOL_SIZE }, () => {
    const worker = createWorker();
    worker.onmessage = ({ data: { id, lines } }: MessageEvent<HighlightAnswer>) => {
      waiting.get(id)?.(lines);
      waiting.delete(id);
    };
    return worker;
  });
  return {
    highlight: (text, language) =>
      new Promise((resolve) => {
        const id = count++;
        waiting.set(id, resolve);
        // Requests take turns: ids 0, 1 and 2 go to the three workers, and id 3 goes to the first
        // again.
        workers[id % workers.length].postMessage({ id, text, language } satisfies HighlightRequest);
      }),
    end: () => {
      // A terminated worker answers nothing more, so the open promises must be resolved here or
      // their callers would wait forever.
      for (const worker of workers) worker.terminate();
      // Views that still wait get no colours and draw plain text.
      for (const resolve of waiting.values()) resolve([]);
      waiting.clear();
    },
  };
}
