import type { EventChannel, Events } from "../../contract";
import type { WindowProjects } from "./windowProjects";
import type { Page, Windows } from "./windows";

/**
 * The pages in which chats run: those of Vantre's windows, and the hidden ones that run routines (tasks at set times).
 */
export const workingPages = (windows: Pick<Windows, "list">): Page[] => [
  ...windows.list(),
  ...windows.list("routine-executor"),
];

/**
 * Returns a function that sends an event to all pages that show this project. If `folder` is null, the event goes to
 * all pages that show no project.
 *
 * The function returns true if at least one of these pages is a window that the user can see.
 */
export const tellProject =
  (windows: Pick<Windows, "list" | "send">, projects: Pick<WindowProjects, "of">, folder: string | null) =>
  <C extends EventChannel>(channel: C, ...args: Parameters<Events[C]>): boolean => {
    const pages = workingPages(windows).filter(
      (page) => (projects.of(page.windowId)?.folder ?? null) === folder,
    );
    for (const page of pages) windows.send(page, channel, ...args);
    return pages.some(({ role }) => role === "main");
  };
