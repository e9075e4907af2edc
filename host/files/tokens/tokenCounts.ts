import type { Caller } from "../../channels";
import { Ready } from "../../channels/packParts";
import type { Windows } from "../../windows/windows";
import type { ProjectFolders } from "../project/projectFolders";
import { type Counter, CountingStopped, startCounter } from "./startCounter";

/**
 * Counts how many tokens the files of a project would add to a prompt, and sends these counts to the pages that want
 * them. A page is one loaded window of Vantre.
 */
export interface TokenCounts {
  /**
   * Begins to send token counts to the page. When all files are counted, the page gets a message. With `anew`, files
   * that are already counted are counted again.
   */
  start(page: Caller, anew?: boolean): void;
  stop(page: Caller): void;
  /** Returns the counts of a folder and of everything in it, as far as they are known. */
  read(page: Caller, folder: string): Promise<Ready<Record<string, number>> | Record<string, never>>;
}

interface Project {
  counter: Counter;
  pages: Map<string, Caller>;
  endTimer?: NodeJS.Timeout;
}

/** A counter that no page uses any more is ended after this time, since it needs much memory. */
const LINGER_MS = 60_000;

export function createTokenCounts(windows: Windows, folders: ProjectFolders): TokenCounts {
  const projects = new Map<string, Project>();
  /** The pages that want counts. A page can ask for them before it has opened a project, and gets them once it has. */
  const wanting = new Set<string>();

  function open(path: string): Project {
    const known = projects.get(path);
    if (known) return known;
    const project: Project = {
      pages: new Map(),
      counter: startCounter(path, (text, progress) => {
        const tokenCounts = packed(text);
        for (const page of project.pages.values())
          windows.send(page, "token-count-update", { tokenCounts, progress });
      }),
    };
    projects.set(path, project);
    return project;
  }

  function count(page: Caller, path: string, anew: boolean): void {
    leave(page, path);
    const project = open(path);
    clearTimeout(project.endTimer);
    project.pages.set(page.pageId, page);
    // Counting only reports what changes, and a page that was loaded anew knows none of the counts.
    project.counter.read(path).then(
      (text) => windows.send(page, "token-count-update", { tokenCounts: packed(text), progress: 1 }),
      () => {},
    );
    project.counter.count(anew).then(
      () => windows.send(page, "token-count-complete"),
      (error: Error) => {
        // Even if the counting was stopped, the page still waits for this message.
        if (error instanceof CountingStopped) windows.send(page, "token-count-complete");
        else {
          projects.delete(path);
          windows.send(page, "token-count-error", { error: error.message });
        }
      },
    );
  }

  /**
   * Stops sending counts to the page, except those of the project `to`. A counter that no page needs any longer is
   * ended.
   */
  function leave({ pageId }: Caller, to: string | null): void {
    for (const [path, project] of projects) {
      if (path === to || !project.pages.delete(pageId) || project.pages.size > 0) continue;
      const end = () => {
        projects.delete(path);
        project.counter.end();
      };
      if (project.counter.isCounting()) end();
      else project.endTimer = setTimeout(end, LINGER_MS).unref();
    }
  }

  folders.onPageProject((page, path) => {
    if (path === null) wanting.delete(page.pageId);
    if (path !== null && wanting.has(page.pageId)) count(page, path, false);
    else leave(page, null);
  });
  folders.onChanges((path, changes) => {
    const project = projects.get(path);
    if (changes) project?.counter.update(changes);
    else project?.counter.count(false).catch(() => {});
  });

  return {
    start: (page, anew = false) => {
      wanting.add(page.pageId);
      const path = folders.current(page);
      if (path) count(page, path, anew);
    },
    stop: (page) => {
      wanting.delete(page.pageId);
      leave(page, null);
    },
    read: async (page, folder) => {
      const project = projects.get(folders.current(page) ?? "");
      return project ? packed(await project.counter.read(folder)) : {};
    },
  };
}

const packed = (text: Uint8Array) => new Ready<Record<string, number>>([text], "counts");
