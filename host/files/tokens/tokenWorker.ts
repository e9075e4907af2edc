import { parentPort, workerData } from "node:worker_threads";
import type { FileChange } from "../../../contract";
import { writeCounts } from "../../../contract/countsText";
import { countFileTokens } from "./countFileTokens";
import { ProjectTokens } from "./projectTokens";

/**
 * This file runs in a worker thread. It counts the tokens of all files in one project, whose path the thread gets as
 * `workerData`.
 */

export type TokenOrder =
  | { kind: "count"; id: number; anew: boolean }
  | { kind: "update"; changes: FileChange[] }
  | { kind: "read"; id: number; folder: string };
export type TokenReport =
  | { kind: "counts"; text: Uint8Array<ArrayBuffer>; progress: number }
  | { kind: "done"; id: number; text?: Uint8Array<ArrayBuffer>; error?: string };

const report = (news: TokenReport) => parentPort?.postMessage(news, news.text ? [news.text.buffer] : []);

const tokens = new ProjectTokens(workerData as string, countFileTokens, (counts, progress) =>
  report({ kind: "counts", text: writeCounts(counts), progress }),
);

async function carryOut(order: TokenOrder): Promise<void> {
  if (order.kind === "update") return tokens.update(order.changes);
  try {
    if (order.kind === "read")
      return report({ kind: "done", id: order.id, text: writeCounts(tokens.below(order.folder)) });
    if (order.anew) tokens.forget();
    await tokens.countAll();
    report({ kind: "done", id: order.id });
  } catch (error) {
    report({ kind: "done", id: order.id, error: String(error) });
  }
}

let counting = Promise.resolve();
parentPort?.on("message", (order: TokenOrder) => {
  // `read` is answered at once, even during a long count.
  if (order.kind === "read") void carryOut(order);
  else counting = counting.then(() => carryOut(order));
});
