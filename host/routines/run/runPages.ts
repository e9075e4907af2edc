import { randomUUID } from "node:crypto";
import { ROUTINE_FAILURE_MESSAGES } from "../../../contract";
import type { Caller } from "../../channels";
import { isUsersProject } from "../../storage/usersProjects";
import type { WindowProjects } from "../../windows/windowProjects";
import type { Windows } from "../../windows/windows";
import type { ExecutorBrowser } from "./executorBrowser";
import { RunFailure } from "./outcome";

/**
 * A routine is a task that an agent does at set times. Each of its runs works in a page like this: a loaded window of
 * Vantre, usually a hidden one.
 */
export interface RunPage {
  /** resolves when the page has loaded and can begin the run */
  ready: Promise<Caller>;
  gone: Promise<void>;
  /** closes the page, unless it's one of the user's windows */
  close(): Promise<void>;
}

interface RunPagesNeeds {
  windows: Pick<Windows, "list" | "onPageGone">;
  projects: Pick<WindowProjects, "of" | "lend" | "hold">;
  browser: ExecutorBrowser;
  /** the address that every window loads */
  address(): string;
  reportFailure(error: unknown): void;
}

export type RunPages = ReturnType<typeof createRunPages>;

/**
 * Opens a new page for each run of a routine, in a browser that the user doesn't see. An old page wouldn't know of
 * settings that have changed since it was opened. If no browser can be started, one of the user's windows carries out
 * the run.
 */
export function createRunPages({ windows, projects, browser, address, reportFailure }: RunPagesNeeds) {
  const loading = new Map<string, (page: Caller) => void>();
  const findStandIn = () =>
    windows.list().find(({ windowId }) => {
      const project = projects.of(windowId);
      return project && isUsersProject(project.folder);
    });

  function whenGone(isIt: (page: Caller) => boolean) {
    let forget = () => {};
    const gone = new Promise<void>((resolve) => {
      forget = windows.onPageGone((page) => isIt(page) && resolve());
    });
    return { gone, forget };
  }

  async function openUnseen(folder: string): Promise<RunPage> {
    const windowId = `routine-${randomUUID()}`;
    const giveBack = projects.lend(windowId, folder);
    const ready = new Promise<Caller>((resolve) => loading.set(windowId, resolve));
    const connection = whenGone((page) => page.windowId === windowId);
    const forget = () => {
      loading.delete(windowId);
      connection.forget();
      giveBack();
    };
    try {
      const page = await browser.open(`${address()}?window=${windowId}&role=routine-executor`);
      return {
        ready,
        gone: Promise.race([page.gone, connection.gone]),
        close: () => page.close().finally(forget),
      };
    } catch (error) {
      forget();
      throw error;
    }
  }

  function standIn(folder: string): RunPage {
    const page = findStandIn();
    if (!page) throw new RunFailure(ROUTINE_FAILURE_MESSAGES.noWindowToRun);
    // This window may show another project. `hold` also lets it load the files of the routine's project.
    projects.hold(folder);
    const { gone, forget } = whenGone(({ pageId }) => pageId === page.pageId);
    return { ready: Promise.resolve(page), gone, close: async () => forget() };
  }

  return {
    canOpen: (): boolean => browser.isInstalled() || findStandIn() !== undefined,
    open: (folder: string): Promise<RunPage> =>
      openUnseen(folder).catch((error) => {
        reportFailure(error);
        return standIn(folder);
      }),
    markReady: (page: Caller): void => loading.get(page.windowId)?.(page),
  };
}
