import { hostText } from "../../contract";
import { isFolder } from "../disk/readFile";
import { answers } from "../storage/answers";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import { isUsersProject } from "../storage/usersProjects";
import type { Windows } from "./windows";

/** Stores which project each of Vantre's windows shows, so that the window shows it again after a reload or restart. */
export interface WindowProjects {
  of(windowId: string): Project | null;
  /**
   * Notes that a window shows this project, or none (null). This isn't stored on the disk for folders that the program
   * has made itself, such as the copy of a project in which a routine (a task at set times) runs.
   */
  bind(windowId: string, folder: string | null): Promise<void>;
  /**
   * Notes that a routine's hidden page works in this project. This isn't stored on the disk. The returned function
   * takes the note back.
   */
  lend(windowId: string, folder: string): () => void;
  /** The listener is called when a window shows another project than before. */
  onBind(listener: (windowId: string) => void): void;
  /**
   * A window can run the chats of a project that it doesn't show. Call this then, so that the window may load the
   * project's files (see `opened`).
   */
  hold(folder: string): void;
  /**
   * Returns the ids of the windows that show a project. Right after the program's start, these are the windows that
   * were open when it last ended.
   */
  windows(): string[];
  /** forgets which project each window has shown, and makes the next window that opens show this folder */
  startWith(folder: string): Promise<void>;
  /** the folder of the project in the last closed window; null if there is none */
  lastClosed(): Promise<string | null>;
  /**
   * The projects whose files windows may load, for example as pictures: all that windows have shown or run chats in.
   */
  opened(): string[];
}

/** The id of a window that opens while no other is open. */
export const FIRST_WINDOW = "1";

interface Services {
  windows: Pick<Windows, "onWindowClosed" | "list" | "send">;
  known: Pick<KnownProjects, "at" | "get" | "look">;
  reportDamage(what: string): void;
}

interface Shown {
  project: Project;
  /** the project's folder when the window opened it, before any renaming */
  folder: string;
}

export async function openWindowProjects(
  path: string,
  { windows, known, reportDamage }: Services,
): Promise<WindowProjects> {
  const stored = await readRecordFile(path, reportDamage, {
    "windows?": { "*": "string" },
    "lastClosed?": "string",
  });
  const windowIds = Object.entries((stored.windows ?? {}) as Record<string, string>);
  const present = windowIds.map(([windowId, id]) => [windowId, known.get(id)] as const);
  let lastClosed = stored.lastClosed ? known.get(String(stored.lastClosed)) : undefined;
  // The folders may have been renamed while the program wasn't running.
  await Promise.all(
    [...present.map(([, project]) => project), lastClosed].map((project) => project && known.look(project)),
  );
  const shown = new Map<string, Shown>(
    present.map(([windowId, project]) => [windowId, { project, folder: project.folder }]),
  );
  const opened = new Set([...shown.values()].map(({ project }) => project));
  const lent = new Map<string, Project>();
  const bindListeners: ((windowId: string) => void)[] = [];
  const save = createSaver(path, () => {
    const ids = Object.fromEntries([...shown].map(([windowId, { project }]) => [windowId, project.id]));
    return JSON.stringify({ windows: ids, lastClosed: lastClosed?.id ?? null }, null, 2);
  });

  windows.onWindowClosed((windowId) => {
    if (!lent.delete(windowId)) lastClosed = shown.get(windowId)?.project;
    shown.delete(windowId);
    save().catch(() => {});
  });

  /** Returns a text for the user if the project's folder was renamed, or if another project lies in this folder now. */
  function explain(before: Shown, { id, folder }: Project): string | undefined {
    const { folder: left } = before;
    if (before.project.id === id) return hostText("projectRenamed", { left, folder });
    return left === folder ? hostText("projectReplaced", { folder }) : undefined;
  }

  return {
    of: (windowId) => lent.get(windowId) ?? shown.get(windowId)?.project ?? null,
    bind: async (windowId, folder) => {
      const project = folder ? known.at(folder) : undefined;
      const before = shown.get(windowId);
      lent.delete(windowId);
      if (project) opened.add(project);
      if (project && !isUsersProject(project.folder)) {
        lent.set(windowId, project);
        return;
      }
      if (before?.project.id === project?.id && before?.folder === project?.folder) return;
      if (project) shown.set(windowId, { project, folder: project.folder });
      else shown.delete(windowId);
      const text = before && project && explain(before, project);
      for (const page of text ? windows.list() : [])
        if (page.windowId === windowId) windows.send(page, "host:notice", { text: String(text) });
      for (const listener of bindListeners) listener(windowId);
      await save();
    },
    lend: (windowId, folder) => {
      const project = known.at(folder);
      lent.set(windowId, project);
      opened.add(project);
      return () => void lent.delete(windowId);
    },
    onBind: (listener) => void bindListeners.push(listener),
    hold: (folder) => void opened.add(known.at(folder)),
    windows: () => [...shown.keys()],
    startWith: async (folder) => {
      const project = known.at(folder);
      shown.clear();
      shown.set(FIRST_WINDOW, { project, folder: project.folder });
      opened.add(project);
      await save();
    },
    lastClosed: async () => {
      const folder = lastClosed?.folder;
      // If the drive doesn't answer, the window gets the folder too, fails to open it and tells the user why.
      return folder && (!(await answers(folder)) || (await isFolder(folder))) ? folder : null;
    },
    opened: () => [...opened].map(({ folder }) => folder),
  };
}
