import type { EventChannel, Events } from "../../contract";
import type { WindowProjects } from "./windowProjects";
import type { Page, Windows } from "./windows";

/** The pages in which chats run: windows, and those that work unseen for routines. */
export const workingPages = (windows: Pick<Windows, "list">): Page[] => [
  ...windows.list(),
  ...windows.list("routine-executor"),
];

/**
 * Gives a function that sends an event to all pages that show this project, or, if `folder` is null, that show none.
 * It answers whether the user sees one of them.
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
