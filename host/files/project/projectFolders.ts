import { dirname, sep } from "node:path";
import type { FileChange, FileTreeNode } from "../../../contract";
import type { Caller } from "../../channels";
import { Ready } from "../../channels/packParts";
import { assertFolder } from "../../disk/assertFolder";
import { isInside } from "../../disk/followLinks";
import type { KnownProjects } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { WindowProjects } from "../../windows/windowProjects";
import type { Windows } from "../../windows/windows";
import { fileTasks } from "../threadTasks";
import { type OpenProject, openProject } from "./openProject";
import { createThrottle, type Throttle } from "./throttle";

/**
 * A page is one loaded window of Vantre. This remembers which project each page shows, and tells the page when the
 * project's files change.
 */
export interface ProjectFolders {
  open(caller: Caller, path: string): Promise<void>;
  /**
   * Call this before a project's folder is removed, so that a new folder with the same path is watched anew.
   */
  close(path: string): Promise<void>;
  current(caller: Caller): string | null;
  /** Whether the page is told when this file changes, because it's in the tree of the page's project. */
  tellsOf(caller: Caller, file: string): Promise<boolean>;
  /** Returns the tree of a folder's files, in the text format of `contract/treeText.ts`. */
  readDirectory(caller: Caller, path: string): Promise<Uint8Array>;
  /**
   * Reads the page's project from the disk again, and sends the page the tree of its files. A large tree that hasn't
   * changed is sent only if the user asked for the refresh (`byUser`).
   */
  refresh(caller: Caller, path: string, byUser?: boolean): Promise<void>;
  /** The listener gets the path of the project that the page has opened, or null when the page is closed. */
  onPageProject(listener: (page: Caller, project: string | null) => void): void;
  /** The listener gets null if the changes can't be listed, for example because there are too many. */
  onChanges(listener: (project: string, changes: FileChange[] | null) => void): void;
}

interface Services {
  known: Pick<KnownProjects, "at">;
  windows: Windows;
  projects: WindowProjects;
  threads: Threads;
  reportProblem(what: string): void;
}

interface PageState {
  page: Caller;
  project: string | null;
  opening: string | null;
  /** the tree that the page was last sent */
  sent?: Uint8Array;
}

interface SharedProject {
  opened: Promise<OpenProject>;
  refresh: Throttle;
  closeTimer?: NodeJS.Timeout;
}

/**
 * How long a project stays open after its last page was closed. If that page is only being reloaded, it soon
 * needs the project again.
 */
const LINGER_MS = 10_000;
/** A changed tree is sent at most once in this time. */
const REFRESH_PAUSE_MS = 1000;
/** A tree larger than this isn't sent again to a page that has it already. */
const LARGE_TREE_BYTES = 100_000;
/** After sending this many changes, the host does other waiting work before it sends more. */
const CHANGES_AT_ONCE = 100;

export function createProjectFolders({
  known,
  windows,
  projects,
  threads,
  reportProblem,
}: Services): ProjectFolders {
  const pages = new Map<string, PageState>();
  const shared = new Map<string, SharedProject>();
  const projectListeners: ((page: Caller, project: string | null) => void)[] = [];
  const changeListeners: ((project: string, changes: FileChange[] | null) => void)[] = [];

  const pagesOf = (path: string) => [...pages.values()].filter(({ project }) => project === path);

  windows.onPageGone(({ pageId }) => {
    const state = pages.get(pageId);
    pages.delete(pageId);
    if (!state?.project) return;
    closeWhenUnused(state.project);
    for (const listener of projectListeners) listener(state.page, null);
  });

  function share(path: string): Promise<OpenProject> {
    const present = shared.get(path);
    if (present) {
      clearTimeout(present.closeTimer);
      return present.opened;
    }
    const refresh = createThrottle(REFRESH_PAUSE_MS, () => {
      // `known.at` notices if another folder is in the project's place now, and tells the windows.
      known.at(path);
      for (const listener of changeListeners) listener(path, null);
      sendTree(path).catch(() => {});
    });
    const opened = openProject(path, {
      onChanges: (changes) => void tellChanges(path, changes),
      onTreeChange: refresh.call,
      onWatchLimit: () =>
        reportProblem(`The system watches no more folders, so changes in ${path} show late.`),
      onFailure: (error) => {
        shared.delete(path);
        reportProblem(`The tree of ${path} isn't followed any more: ${error.message}`);
      },
    });
    shared.set(path, { opened, refresh });
    opened.catch(() => shared.delete(path));
    return opened;
  }

  function closeWhenUnused(path: string): void {
    const project = shared.get(path);
    if (!project || pagesOf(path).length > 0) return;
    clearTimeout(project.closeTimer);
    project.closeTimer = setTimeout(() => close(path), LINGER_MS).unref();
  }

  async function close(path: string): Promise<void> {
    const project = shared.get(path);
    shared.delete(path);
    clearTimeout(project?.closeTimer);
    project?.refresh.stop();
    await project?.opened.then((opened) => opened.close()).catch(() => {});
  }

  async function tellChanges(path: string, changes: FileChange[]): Promise<void> {
    for (const listener of changeListeners) listener(path, changes);
    // If the project's own folder was renamed, `known.at` finds the new path and tells the windows, which open the
    // project there.
    if (changes.some((change) => change.path === path)) known.at(path);
    for (let at = 0; at < changes.length; at += CHANGES_AT_ONCE) {
      if (at > 0) await new Promise((resolve) => setImmediate(resolve));
      for (const { page } of pagesOf(path))
        for (const change of changes.slice(at, at + CHANGES_AT_ONCE))
          windows.send(page, "file-change", change);
    }
  }

  async function sendTree(path: string, to = pagesOf(path), reread = false): Promise<void> {
    const project = await shared.get(path)?.opened;
    if (!project) return;
    const text = await (reread ? project.reread() : project.readTree(path));
    for (const state of to) {
      // If the page has opened another project meanwhile, it would mistake this tree for the tree of that project.
      if (state.project !== path) continue;
      const hasIt = state.sent && Buffer.compare(state.sent, text) === 0;
      if (hasIt && text.length > LARGE_TREE_BYTES) continue;
      state.sent = text;
      windows.send(state.page, "refreshed-tree", treeOf(text));
    }
  }

  return {
    open: async (page, given) => {
      const path = withoutEnd(given);
      const state = pages.get(page.pageId) ?? { page, project: null, opening: null };
      pages.set(page.pageId, state);
      if (state.opening !== null && state.opening !== path)
        throw new Error(`[VANTRE_PROJECT_OPEN:PROJECT_OPEN_BUSY] ${state.opening} is still being opened.`);
      state.opening = path;
      try {
        await share(path);
      } finally {
        state.opening = null;
      }
      const before = state.project;
      // The page may have been closed while the project was being opened.
      if (pages.get(page.pageId) !== state) return closeWhenUnused(path);
      if (before === path) return;
      state.project = path;
      state.sent = undefined;
      if (before) closeWhenUnused(before);
      for (const listener of projectListeners) listener(page, path);
      projects
        .bind(page.windowId, path)
        .catch((error) => reportProblem(`The window's project can't be remembered: ${error.message}`));
    },

    close,
    current: ({ pageId }) => pages.get(pageId)?.project ?? null,
    tellsOf: async ({ pageId }, file) => {
      const state = pages.get(pageId);
      const project = await shared.get(state?.opening ?? state?.project ?? "")?.opened;
      return (await project?.tellsOf(file)) ?? false;
    },

    readDirectory: async ({ pageId }, given) => {
      const path = withoutEnd(given);
      await assertFolder(path);
      // Open projects can lie inside each other. The innermost one is asked, since the others may ignore its
      // folder and not know what is in it.
      const roots = [...shared.keys()].filter((root) => isInside(path, root));
      const project = shared.get(roots.sort((a, b) => b.length - a.length)[0]);
      if (!project) return threads.run(fileTasks.readTree, path);
      const text = await (await project.opened).readTree(path);
      const state = pages.get(pageId);
      if (state && path === state.project) state.sent = text;
      return text;
    },

    refresh: async ({ pageId }, given, byUser = false) => {
      const state = pages.get(pageId);
      if (state?.project !== withoutEnd(given)) return;
      if (byUser) state.sent = undefined;
      await sendTree(state.project, [state], true);
    },

    onPageProject: (listener) => void projectListeners.push(listener),
    onChanges: (listener) => void changeListeners.push(listener),
  };
}

/** Removes a separator at the path's end, except that of a disk's root such as "D:\". */
const withoutEnd = (path: string) =>
  path.endsWith(sep) && dirname(path) !== path ? path.slice(0, -1) : path;
/** Wraps a tree's text, so that it arrives in the window as a list of entries. */
export const treeOf = (text: Uint8Array) => new Ready<FileTreeNode[]>([text], "tree");
/** Wraps a tree's text, so that it arrives in the window as the same bytes. */
export const treeTextOf = (text: Uint8Array) => new Ready<Uint8Array>([text], "bytes");
