import type { FileChange } from "../../../contract";
import { startWorker } from "../../threads/startWorker";
import type { TokenOrder, TokenReport } from "./tokenWorker";

/** The thread that counts one project's tokens. */
export interface Counter {
  /** Resolves when all files are counted. */
  count(anew: boolean): Promise<void>;
  /** Returns the current counts of a folder and of everything in it, as text (`contract/countsText.ts`). */
  read(folder: string): Promise<Uint8Array>;
  update(changes: FileChange[]): void;
  isCounting(): boolean;
  end(): void;
}

interface Waiting {
  resolve(text: Uint8Array): void;
  reject(error: Error): void;
}

export function startCounter(
  project: string,
  onCounts: (counts: Uint8Array, progress: number) => void,
): Counter {
  const worker = startWorker("tokenWorker", { workerData: project });
  const waiting = new Map<number, Waiting>();
  let nextId = 1;
  let counts = 0;

  const give = (order: TokenOrder) => worker.postMessage(order);
  const ask = (makeOrder: (id: number) => TokenOrder) =>
    new Promise<Uint8Array>((resolve, reject) => {
      waiting.set(nextId, { resolve, reject });
      give(makeOrder(nextId++));
    });
  const end = (reason: Error) => {
    for (const { reject } of waiting.values()) reject(reason);
    waiting.clear();
    void worker.terminate();
  };

  worker.on("message", (report: TokenReport) => {
    if (report.kind === "counts") return onCounts(report.text, report.progress);
    const asked = waiting.get(report.id);
    waiting.delete(report.id);
    if (report.error) asked?.reject(new Error(report.error));
    else asked?.resolve(report.text ?? new Uint8Array());
  });
  worker.on("error", end);

  return {
    count: async (anew) => {
      counts++;
      try {
        await ask((id) => ({ kind: "count", id, anew }));
      } finally {
        counts--;
      }
    },
    read: (folder) => ask((id) => ({ kind: "read", id, folder })),
    update: (changes) => give({ kind: "update", changes }),
    isCounting: () => counts > 0,
    end: () => end(new CountingStopped()),
  };
}

/** The error of a count that was stopped because none of Vantre's windows needs it any more. */
export class CountingStopped extends Error {
  constructor() {
    super("Counting was stopped.");
  }
}
