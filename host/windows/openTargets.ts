import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { Caller } from "../channels";
import { isInside } from "../disk/followLinks";
import type { KnownProjects } from "../storage/knownProjects";
import { realFolder } from "../storage/realFolder";
import type { WindowProjects } from "./windowProjects";
import type { Page, Windows } from "./windows";

interface Services {
  windows: Windows;
  projects: WindowProjects;
  known: Pick<KnownProjects, "open" | "reserve" | "onLeft">;
  turns: {
    countOf(page: Caller): number;
    onTurn(listener: { admitted(): void; ended(turn: { page: Caller }): void }): void;
  };
  /**
   * Vantre's window has two layouts. In the studio layout, it only shows projects of the studio and would close this
   * folder. So this switches to the other layout, unless the folder is a studio project.
   */
  leaveStudioFor(folder: string): Promise<void>;
}

/** Opens what the user named on the command line: a folder as the project, a file in the editor. */
export function createTargets({ windows, projects, known, turns, leaveStudioFor }: Services) {
  /** files that couldn't be opened yet, because no window was ready; the next window shows them */
  const waiting: string[] = [];
  const ready = new Set<string>();
  windows.onPageGone(({ pageId }) => {
    ready.delete(pageId);
    forget(pageId);
  });

  const show = (page: Caller, folderPath: string) =>
    windows.send(page, "project-opened", { type: "project-opened", folderPath });

  /**
   * A page is one loaded window. When the folder of a project is renamed or replaced, the pages that show the project
   * must be reloaded. A page is reloaded as soon as no reply is being written in it.
   *
   * Until then, the page still sends the old path, so no other project may be opened under that path. The key is the
   * page's id. The function stored with it makes the path free again.
   */
  const toOpenAgain = new Map<string, () => void>();
  function forget(pageId: string): void {
    toOpenAgain.get(pageId)?.();
    toOpenAgain.delete(pageId);
  }
  function openAgain(page: Caller): void {
    if (!toOpenAgain.has(page.pageId) || turns.countOf(page) > 0) return;
    forget(page.pageId);
    windows.reload(page);
  }
  turns.onTurn({ admitted: () => {}, ended: ({ page }) => void setImmediate(openAgain, page) });
  known.onLeft(({ folder }, left) => {
    const pages = windows.list().filter(({ windowId }) => projects.of(windowId)?.folder === folder);
    for (const page of pages) {
      // If both paths are equal, another project has taken this project's place on the disk. A page that is still
      // loading will show the new project anyway.
      if (folder === left && !ready.has(page.pageId)) continue;
      if (!toOpenAgain.has(page.pageId))
        toOpenAgain.set(page.pageId, folder === left ? () => {} : known.reserve(left));
      setImmediate(openAgain, page);
    }
  });

  /**
   * Returns the window in which to open a file. That is a window whose project contains the file. If there is none,
   * it's the latest window that shows a project, or else the latest window.
   */
  function windowFor(filePath: string): Page | undefined {
    const folder = realFolder(dirname(filePath));
    const pages = windows.list().filter(({ pageId }) => ready.has(pageId));
    const withProject = pages.filter(({ windowId }) => projects.of(windowId));
    const holdsFile = ({ windowId }: Page) => isInside(folder, projects.of(windowId)?.folder as string);
    return withProject.findLast(holdsFile) ?? withProject.at(-1) ?? pages.at(-1);
  }

  /** Opens a file in a window, or keeps it for the next window. Returns whether a window has opened it. */
  function openFile(filePath: string): boolean {
    const page = windowFor(filePath);
    if (page) windows.send(page, "file-association-open", { filePath });
    else waiting.push(filePath);
    return page !== undefined;
  }

  return {
    openFile,
    /** Makes this folder the project of the first window that opens after the program's start. */
    async startWith(given: string): Promise<void> {
      const { folder } = await known.open(given);
      await leaveStudioFor(folder);
      await projects.startWith(folder);
    },
    /** Shows a folder, a file or a new window. Returns the id of the window to open, or null if none is needed. */
    async open(given: string | undefined): Promise<string | null> {
      if (given !== undefined && !(await stat(given)).isDirectory())
        return openFile(given) ? null : windows.expectPage(null);
      const target = given && (await known.open(given)).folder;
      if (target) await leaveStudioFor(target);
      const showing = (folder: string | null) =>
        windows.list().find(({ windowId }) => (projects.of(windowId)?.folder ?? null) === folder);
      const idle = target && (showing(target) ?? showing(null));
      if (idle) {
        show(idle, target);
        return null;
      }
      const windowId = windows.expectPage(null);
      if (target) await projects.bind(windowId, target);
      return windowId;
    },
    /** A page calls this when it's ready to open files, and again whenever it shows another project. */
    readyForFiles(caller: Caller): void {
      ready.add(caller.pageId);
      for (const filePath of waiting.splice(0)) windows.send(caller, "file-association-open", { filePath });
    },
  };
}

export type Targets = ReturnType<typeof createTargets>;
