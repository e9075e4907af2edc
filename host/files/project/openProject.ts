import type { FileChange } from "../../../contract";
import { assertFolder } from "../../disk/assertFolder";
import { startWorker } from "../../threads/startWorker";
import type { ProjectReport, TreeOrder } from "./projectWorker";

/** An open project folder. A thread reads the tree of its files and folders and keeps it up to date. */
export interface OpenProject {
  readonly path: string;
  /** The tree of a folder in the project, as text (`contract/treeText.ts`). */
  readTree(path: string): Promise<Uint8Array>;
  reread(): Promise<Uint8Array>;
  /** Whether `onChanges` is told when this file changes. */
  tellsOf(file: string): Promise<boolean>;
  close(): void;
}

export interface ProjectListener {
  onChanges(changes: FileChange[]): void;
  onTreeChange(): void;
  onWatchLimit(): void;
  /** the thread that reads the tree has failed, and the project is closed */
  onFailure(error: Error): void;
}

/** Resolves when the tree is complete and changes are watched. */
export async function openProject(path: string, listener: ProjectListener): Promise<OpenProject> {
  await assertFolder(path);
  const worker = startWorker("projectWorker", { workerData: path });
  const waiting = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>();
  let nextId = 1;

  const ask = <Answer>(asks: TreeOrder["asks"], about: string) =>
    new Promise<Answer>((resolve, reject) => {
      waiting.set(nextId, { resolve: resolve as (answer: unknown) => void, reject });
      worker.postMessage({ id: nextId++, path: about, asks } satisfies TreeOrder);
    });

  await new Promise<void>((opened, failed) => {
    worker.on("message", (report: ProjectReport) => {
      if (report.kind === "open") opened();
      else if (report.kind === "changes") listener.onChanges(report.changes);
      else if (report.kind === "tree-changed") listener.onTreeChange();
      else if (report.kind === "watch-limit") listener.onWatchLimit();
      else {
        waiting.get(report.id)?.resolve(report.answer);
        waiting.delete(report.id);
      }
    });
    worker.once("error", (error) => {
      failed(error);
      for (const { reject } of waiting.values()) reject(error);
      listener.onFailure(error);
    });
  });
  return {
    path,
    readTree: (folder) => ask("tree", folder),
    reread: () => ask("reread", path),
    tellsOf: (file) => ask("tells", file),
    close: () => {
      for (const { reject } of waiting.values()) reject(new Error(`${path} was closed.`));
      void worker.terminate();
    },
  };
}
