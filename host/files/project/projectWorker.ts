/** A worker thread that keeps the file tree of one project, whose path it gets as `workerData`. */

import { parentPort, workerData } from "node:worker_threads";
import type { FileChange } from "../../../contract";
import { ProjectTree } from "./projectTree";

export interface TreeOrder {
  id: number;
  path: string;
  reread?: boolean;
}
export type ProjectReport =
  | { kind: "open" }
  | { kind: "tree"; id: number; text: Uint8Array<ArrayBuffer> }
  | { kind: "changes"; changes: FileChange[] }
  | { kind: "tree-changed" }
  | { kind: "watch-limit" };

const report = (news: ProjectReport, transfer: ArrayBuffer[] = []) => parentPort?.postMessage(news, transfer);

const tree = new ProjectTree(workerData as string, {
  onChanges: (changes) => report({ kind: "changes", changes }),
  onTreeChange: () => report({ kind: "tree-changed" }),
  onWatchLimit: () => report({ kind: "watch-limit" }),
});
parentPort?.on("message", ({ id, path, reread }: TreeOrder) => {
  if (reread) tree.reread();
  const text = tree.toText(path);
  report({ kind: "tree", id, text }, [text.buffer]);
});
report({ kind: "open" });
