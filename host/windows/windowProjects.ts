import { stat } from "node:fs/promises";
import { hostText } from "../../contract";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import { isUsersProject } from "../storage/usersProjects";
import type { Windows } from "./windows";

/** Which project each window shows. A window has it again after a reload, and a restart. */
export interface WindowProjects {
  /** the folder in which the window's project is now */
  of(windowId: string): string | null;
  /** null when the window shows no project any more. A folder that is no project of the user's isn't kept. */
  bind(windowId: string, folder: string | null): Promise<void>;
  /** gives a page that is no window its project, in memory only, until the answer is called */
  lend(windowId: string, folder: string): () => void;
  /** called when a window shows another project than before */
  onBind(listener: (windowId: string) => void): void;
  /** a window keeps chats of this project running, whether or not it shows it */
  hold(folder: string): void;
  /** the windows that have a project; at the start, those of the last run */
  windows(): string[];
  /** the only project from now on, for the window that opens next */
  startWith(folder: string): Promise<void>;
  /** the project of the window that closed last, when it had one that is still there */
  lastClosed(): Promise<string | null>;
  /** the folder of every project that a window has shown or held since the start */
  opened(): string[];
}

/** The id that a window gets when there is no other. */
export const FIRST_WINDOW = "1";

interface Services {
  windows: Pick<Windows, "onWindowClosed" | "list" | "send">;
  known: Pick<KnownProjects, "at" | "get" | "onLeft">;
  reportDamage(what: string): void;
}

export async function openWindowProjects(
  path: string,
  { windows, known, reportDamage }: Services,
): Promise<WindowProjects> {
  const stored = await readRecordFile(path, reportDamage, {
    "windows?": { "*": "string" },
    "lastClosed?": "string",
  });
  const shown = new Map(
    Object.entries((stored.windows ?? {}) as Record<string, string>).map(([id, project]) => [
      id,
      known.get(project),
    ]),
  );
  let lastClosed = stored.lastClosed ? known.get(String(stored.lastClosed)) : undefined;
  const opened = new Set(shown.values());
  const lent = new Map<string, Project>();
  const bindListeners: ((windowId: string) => void)[] = [];
  const save = createSaver(path, () => {
    const ids = Object.fromEntries([...shown].map(([windowId, { id }]) => [windowId, id]));
    return JSON.stringify({ windows: ids, lastClosed: lastClosed?.id ?? null }, null, 2);
  });

  windows.onWindowClosed((windowId) => {
    if (!lent.delete(windowId)) lastClosed = shown.get(windowId);
    shown.delete(windowId);
    save().catch(() => {});
  });

  const tellBound = (windowId: string) => {
    for (const listener of bindListeners) listener(windowId);
  };
  known.onLeft((project) => {
    for (const [windowId, one] of shown) if (one === project) tellBound(windowId);
  });

  return {
    of: (windowId) => (lent.get(windowId) ?? shown.get(windowId))?.folder ?? null,
    bind: async (windowId, folder) => {
      const project = folder ? known.at(folder) : undefined;
      const before = shown.get(windowId);
      lent.delete(windowId);
      if (project) opened.add(project);
      if (project && !isUsersProject(project.folder)) {
        lent.set(windowId, project);
        return;
      }
      if (before?.id === project?.id) return;
      if (project) shown.set(windowId, project);
      else shown.delete(windowId);
      if (before && before.folder === project?.folder) {
        const text = hostText("projectReplaced", { folder: before.folder });
        for (const page of windows.list())
          if (page.windowId === windowId) windows.send(page, "host:notice", { text });
      }
      tellBound(windowId);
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
      shown.set(FIRST_WINDOW, project);
      opened.add(project);
      await save();
    },
    lastClosed: async () => {
      const found = await stat(lastClosed?.folder ?? "").catch(() => null);
      return found?.isDirectory() && lastClosed ? lastClosed.folder : null;
    },
    opened: () => [...opened].map(({ folder }) => folder),
  };
}
