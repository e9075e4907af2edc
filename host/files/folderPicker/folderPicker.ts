import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import type { FileChoice } from "../../../contract";
import type { Caller } from "../../channels";
import { realFolder } from "../../storage/realFolder";
import type { Windows } from "../../windows/windows";

/**
 * Lets a user choose a folder or files. Vantre's window shows a dialog of its own, since the browser's dialog wouldn't
 * tell the path.
 */
export interface FolderPicker {
  pick(page: Caller): Promise<string | null>;
  pickFiles(page: Caller, files: FileChoice): Promise<string[]>;
  picked(answer: { requestId: string; path: string | string[] | null }): void;
}

export function createFolderPicker(windows: Windows): FolderPicker {
  const open = new Map<string, { pageId: string; resolve(paths: string[]): void }>();

  const settle = (requestId: string, paths: string[]) => {
    open.get(requestId)?.resolve(paths);
    open.delete(requestId);
  };
  const cancelOn = ({ pageId }: { pageId: string }) => {
    for (const [requestId, request] of open) if (request.pageId === pageId) settle(requestId, []);
  };
  windows.onPageGone(cancelOn);

  async function ask(page: Caller, files?: FileChoice): Promise<string[]> {
    // A window shows one picker at a time, so a new request cancels the one before.
    cancelOn(page);
    const paths = await new Promise<string[]>((resolve) => {
      const requestId = randomUUID();
      open.set(requestId, { pageId: page.pageId, resolve });
      windows.send(page, "folder-picker:open", { requestId, ...(files && { files }) });
    });
    const facts = await Promise.all(paths.map((path) => stat(path).catch(() => null)));
    return paths.filter((_path, index) => (files ? facts[index]?.isFile() : facts[index]?.isDirectory()));
  }

  return {
    pick: async (page) => {
      const [path] = await ask(page);
      return path ? realFolder(path) : null;
    },
    pickFiles: ask,
    picked: ({ requestId, path }) => settle(requestId, [path ?? []].flat()),
  };
}
