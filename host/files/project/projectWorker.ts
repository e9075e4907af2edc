/** A worker thread that keeps the file tree of one project, whose path it gets as `workerData`. */

import { parentPort, workerData } from "node:worker_threads";
import type { FileChange } from "../../../contract";
import { ProjectTree } from "./projectTree";

export interface TreeOrder {
  id: number;
  path: string;
  /** "reread" reads the project again before its tree is sent; "tells" asks whether changes of a file are told */
  asks: "tree" | "reread" | "tells";
}
export type ProjectReport =
  | { kind: "open" }
  | { kind: "answer"; id: number; answer: Uint8Array<ArrayBuffer> | boolean }
  | { kind: "changes"; changes: FileChange[] }
  | { kind: "tree-changed" }
  | { kind: "watch-limit" };

const report = (news: ProjectReport, transfer: ArrayBuffer[] = []) => parentPort?.postMessage(news, transfer);

const tree = new ProjectTree(workerData as string, {
  onChanges: (changes) => report({ kind: "changes", changes }),
  onTreeChange: () => report({ kind: "tree-changed" }),
  onWatchLimit: () => report({ kind: "watch-limit" }),
});
parentPort?.on("message", ({ id, path, asks }: TreeOrder) => {
  if (asks === "tells") return report({ kind: "answer", id, answer: tree.tellsOf(path) });
  if (asks === "reread") tree.reread();
  const answer = tree.toText(path);
  report({ kind: "answer", id, answer }, [answer.buffer]);
});
report({ kind: "open" });
