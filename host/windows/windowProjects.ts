import { stat } from "node:fs/promises";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import { realFolder } from "../storage/realFolder";
import { isUsersProject } from "../storage/usersProjects";
import type { Windows } from "./windows";

/** Which project each window shows, by its real folder. A window has it again after a reload, and a restart. */
export interface WindowProjects {
  of(windowId: string): string | null;
  /** null when the window shows no project any more. A folder that is no project of the user's isn't kept. */
  bind(windowId: string, project: string | null): Promise<void>;
  /** gives a page that is no window its project, in memory only, until the answer is called */
  lend(windowId: string, project: string): () => void;
  /** called when a window shows another project than before */
  onBind(listener: (windowId: string) => void): void;
  /** a window keeps chats of this project running, whether or not it shows it */
  hold(project: string): void;
  /** the windows that have a project; at the start, those of the last run */
  windows(): string[];
  /** the only project from now on, for the window that opens next */
  startWith(project: string): Promise<void>;
  /** the project of the window that closed last, when it had one that is still there */
  lastClosed(): Promise<string | null>;
  /** every project that a window has shown or held since the start */
  opened(): string[];
}

/** The id that a window gets when there is no other. */
export const FIRST_WINDOW = "1";

export async function openWindowProjects(
  path: string,
  windows: Pick<Windows, "onWindowClosed">,
  known: KnownProjects,
  reportDamage: (what: string) => void,
): Promise<WindowProjects> {
  const stored = await readRecordFile(path, reportDamage, {
    projects: { "*": "string" },
    "lastClosed?": "string",
  });
  const projects = new Map(
    Object.entries((stored.projects ?? {}) as Record<string, string>).filter(([, project]) =>
      isUsersProject(project),
    ),
  );
  let lastClosed = (stored.lastClosed ?? null) as string | null;
  const opened = new Set<string>();
  const lent = new Map<string, string>();
  const bindListeners: ((windowId: string) => void)[] = [];
  const save = createSaver(path, () =>
    JSON.stringify({ projects: Object.fromEntries(projects), lastClosed }, null, 2),
  );

  windows.onWindowClosed((windowId) => {
    if (!lent.delete(windowId)) lastClosed = projects.get(windowId) ?? null;
    projects.delete(windowId);
    save().catch(() => {});
  });

  // A window that opens its project where it is now must not meet itself as another one.
  known.follow({
    moved(from, to) {
      const moved = [...projects].flatMap(([id, project]) => (project === from ? id : []));
      if (!moved.length && lastClosed !== from) return;
      if (lastClosed === from) lastClosed = to;
      for (const id of moved) {
        projects.set(id, to);
        opened.add(to);
      }
      for (const id of moved) for (const listener of bindListeners) listener(id);
      save().catch(() => {});
    },
  });
  // Each move is told once, and by the next start somebody else may be in the old folder.
  for (const [id, before] of projects) {
    const project = known.find(before);
    projects.set(id, project);
    opened.add(project);
  }

  return {
    of: (windowId) => lent.get(windowId) ?? projects.get(windowId) ?? null,
    bind: async (windowId, given) => {
      const project = given && realFolder(given);
      lent.delete(windowId);
      if (project && !isUsersProject(project)) {
        lent.set(windowId, project);
        opened.add(project);
        return;
      }
      if ((projects.get(windowId) ?? null) === project) return;
      if (project === null) projects.delete(windowId);
      else {
        // Whoever was in this folder before may be found elsewhere now, and mustn't take the window along.
        known.keyOf(project);
        projects.set(windowId, project);
        opened.add(project);
      }
      for (const listener of bindListeners) listener(windowId);
      await save();
    },
    lend: (windowId, given) => {
      const project = realFolder(given);
      lent.set(windowId, project);
      opened.add(project);
      return () => void lent.delete(windowId);
    },
    onBind: (listener) => void bindListeners.push(listener),
    hold: (project) => void opened.add(realFolder(project)),
    windows: () => [...projects.keys()],
    startWith: async (given) => {
      const project = realFolder(given);
      // It's known again when it's renamed before a window has come to show it.
      known.keyOf(project);
      projects.clear();
      projects.set(FIRST_WINDOW, project);
      opened.add(project);
      await save();
    },
    lastClosed: async () => {
      const last = lastClosed && known.find(lastClosed);
      const found = await stat(last ?? "").catch(() => null);
      return found?.isDirectory() ? last : null;
    },
    opened: () => [...opened],
  };
}
