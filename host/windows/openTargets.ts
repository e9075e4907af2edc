import { stat } from "node:fs/promises";
import type { Caller } from "../channels";
import type { KnownProjects } from "../storage/knownProjects";
import { realFolder } from "../storage/realFolder";
import type { OpenTurns } from "../turns/openTurns";
import type { WindowProjects } from "./windowProjects";
import type { Windows } from "./windows";

/** Brings what the command line names in front of the user: a folder as the project, a file in the editor. */
export function createTargets(
  windows: Windows,
  projects: WindowProjects,
  known: KnownProjects,
  turns: Pick<OpenTurns, "countOf" | "onTurn">,
  /** has the windows show this folder, whatever they showed before */
  makeRoomFor: (folder: string) => Promise<void>,
) {
  /** files that no window could take yet */
  const waiting: string[] = [];
  const ready = new Set<string>();
  windows.onPageGone(({ pageId }) => {
    ready.delete(pageId);
    toFollow.delete(pageId);
  });

  const show = (page: Caller, folderPath: string) =>
    windows.send(page, "project-opened", { type: "project-opened", folderPath });

  // Its windows have its new name already. Their pages follow, but would leave a reply behind that is being written.
  const toFollow = new Map<string, string>();
  function follow(page: Caller): void {
    const to = toFollow.get(page.pageId);
    if (to === undefined || turns.countOf(page) > 0) return;
    toFollow.delete(page.pageId);
    if (projects.of(page.windowId) === to) show(page, to);
  }
  turns.onTurn({ admitted: () => {}, ended: ({ page }) => void setImmediate(follow, page) });
  known.follow({
    moved: (_from, to) => {
      for (const page of windows.list())
        if (projects.of(page.windowId) === to) {
          toFollow.set(page.pageId, to);
          setImmediate(follow, page);
        }
    },
  });

  /** Whether an open window took it; otherwise the next one does. */
  function openFile(filePath: string): boolean {
    const page = windows.list().findLast(({ pageId }) => ready.has(pageId));
    if (page) windows.send(page, "file-association-open", { filePath });
    else waiting.push(filePath);
    return page !== undefined;
  }

  return {
    openFile,
    /** For the first window of a start. */
    async startWith(folder: string): Promise<void> {
      await makeRoomFor(realFolder(folder));
      await projects.startWith(folder);
    },
    /** Answers the window that has to be opened for it; null when an open one took it. */
    async open(given: string | undefined): Promise<string | null> {
      const found = given === undefined ? null : await stat(given);
      const target = given && found?.isDirectory() ? realFolder(given) : given;
      if (target !== undefined && !found?.isDirectory())
        return openFile(target) ? null : windows.expectPage(null);
      if (target) await makeRoomFor(target);
      // A window may have lost it when it was renamed.
      if (target) known.keyOf(target);
      const showing = (folder: string | null) =>
        windows.list().find(({ windowId }) => (projects.of(windowId) || null) === folder);
      const idle = target && (showing(target) ?? showing(null));
      if (idle) {
        show(idle, target);
        return null;
      }
      const windowId = windows.expectPage(null);
      if (target) await projects.bind(windowId, target);
      return windowId;
    },
    /** The page listens for files from now on. It says so again at each change of its project. */
    readyForFiles(caller: Caller): void {
      ready.add(caller.pageId);
      for (const filePath of waiting.splice(0)) windows.send(caller, "file-association-open", { filePath });
    },
  };
}

export type Targets = ReturnType<typeof createTargets>;
