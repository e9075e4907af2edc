import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import type { Caller } from "../../channels";
import type { Windows } from "../../windows/windows";

/** Lets the user of a window pick a folder; the window shows the picker. */
export interface FolderPicker {
  /** Null when the user cancels, or closes the window. */
  pick(page: Caller): Promise<string | null>;
  /** what the window's picker answers */
  picked(answer: { requestId: string; path: string | null }): void;
}

export function createFolderPicker(windows: Windows): FolderPicker {
  const open = new Map<string, { pageId: string; resolve(path: string | null): void }>();

  const settle = (requestId: string, path: string | null) => {
    open.get(requestId)?.resolve(path);
    open.delete(requestId);
  };
  windows.onPageGone(({ pageId }) => {
    for (const [requestId, request] of open) if (request.pageId === pageId) settle(requestId, null);
  });

  return {
    pick: (page) =>
      new Promise((resolve) => {
        // A page has room for one picker; a new request takes it over.
        for (const [requestId, request] of open) if (request.pageId === page.pageId) settle(requestId, null);
        const requestId = randomUUID();
        open.set(requestId, { pageId: page.pageId, resolve });
        windows.send(page, "folder-picker:open", { requestId });
      }),
    picked: async ({ requestId, path }) => {
      const isFolder = path !== null && (await stat(path).catch(() => null))?.isDirectory() === true;
      settle(requestId, isFolder ? path : null);
    },
  };
}
