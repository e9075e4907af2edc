/*
 * Holds the terminals of all projects, which one is active, and how each project's last one ended.
 * Terminals enter through `hydrate` or `start` and leave through `remove`, whether the user closes
 * them or their shell ends. Their output bypasses this state and goes to the output module under
 * the same id. `hydrate` must be called for output and exits to arrive, because it registers the
 * listeners. `setProject` decides which terminals are shown, and new terminals belong to that
 * project.
 */
import { create } from "zustand";
import type { TerminalProfile } from "../../../contract";
import { isSameProjectPath, normalizeProjectPath } from "../../chat";
import { keepOverReload, LogCategory, logger, resolvePlatform } from "../../core";
import { awaitTerminal, isTerminalFocused } from "./terminalKeys";
import { forgetOutput, lastWords, receiveOutput, restoreOutput } from "./terminalOutput";

export interface TerminalMeta {
  id: number;
  shell: string;
  profileId?: string;
  /**
   * Used to tell whether a shell ended right after its start. If nothing was kept over a reload,
   * it's the time of loading.
   */
  createdAt: number;
  projectPath?: string;
  splitGroupId?: string;
  /** the position in the split, from 0 */
  splitPosition?: number;
}

/** How the last terminal of a project ended. */
interface TerminalEnd {
  exitCode: number;
  lastWords: string;
  /** how many terminals in a row ended right after they started */
  quickEnds: number;
}

export interface TerminalState {
  /** ordered by id */
  metas: Record<number, TerminalMeta>;
  activeId: number | null;
  /** the project whose terminals the panel shows */
  projectPath: string | null;
  /**
   * The keys are normalized paths. An id may belong to a terminal that has ended since, so it must
   * be looked up in `metas` before use.
   */
  activeByProject: Record<string, number | undefined>;
  /**
   * Written only when the last terminal of a project ends by itself, not when one is closed.
   */
  endByProject: Record<string, TerminalEnd | undefined>;
  /**
   * Also true if loading failed.
   */
  isHydrated: boolean;
  /** loads the terminals that the host runs for this window; only once, even if called again */
  hydrate(): Promise<void>;
  setProject(path: string): void;
  /** throws if the host can't start the terminal */
  createWithProfile(profile: TerminalProfile | undefined, folder: string): Promise<number>;
  /** like `createWithProfile`, but beside the active terminal */
  splitWithProfile(profile: TerminalProfile | undefined, folder: string): Promise<number>;
  setActive(id: number): void;
  /** closes a terminal, unless it's the project's last one */
  dispose(id: number): void;
}

const QUICK_END_MS = 2000;

export const shellOf = (profile?: TerminalProfile): string =>
  profile?.path ?? (resolvePlatform() === "win32" ? "powershell.exe" : "/bin/sh");

export const selectProjectMetas = ({ metas, projectPath }: Pick<TerminalState, "metas" | "projectPath">) =>
  Object.values(metas).filter((meta) => isSameProjectPath(meta.projectPath, projectPath));

/** The active terminal and those beside it, from left to right. */
export function selectSplitGroup({ metas, activeId }: TerminalState): TerminalMeta[] {
  // 0 stands for no terminal here and in the other lookups.
  const active = metas[activeId ?? 0];
  if (!active?.splitGroupId) return active ? [active] : [];
  return Object.values(metas)
    .filter(({ splitGroupId }) => splitGroupId === active.splitGroupId)
    .sort((a, b) => (a.splitPosition ?? 0) - (b.splitPosition ?? 0));
}

export const useTerminalStore = create<TerminalState>()((set, get) => {
  let hydrating: Promise<void> | undefined;
  const kept = keepOverReload("terminals", () => ({ metas: get().metas, activeId: get().activeId }));
  const upsert = (meta: TerminalMeta) => set({ metas: { ...get().metas, [meta.id]: meta } });

  function persistState(): void {
    const { metas, activeId } = get();
    window.storeAPI
      .set("terminalState", { metas, activeId, ts: Date.now() })
      .catch((error) => logger.error(LogCategory.RENDERER, "persist failed: {}", error));
  }

  // Drops a terminal and picks the next active one: the current one if another was removed, else
  // one from the same split, else the project's first.
  function remove(id: number): void {
    const { [id]: removed, ...metas } = get().metas;
    const { activeId, projectPath } = get();
    const others = selectProjectMetas({ metas, projectPath });
    const beside = others.find(({ splitGroupId }) => splitGroupId && splitGroupId === removed?.splitGroupId);
    const active = metas[activeId ?? 0] ?? beside ?? others[0];
    // If the closed terminal had the focus, the next one gets it.
    if (isTerminalFocused(id)) awaitTerminal(true);
    // The focus is checked before this point, because the element that holds it can disappear with
    // this update or with `forgetOutput`.
    set({ metas, activeId: active?.id ?? null });
    forgetOutput(id);
    persistState();
  }

  function noteExit({ id, exitCode }: { id: number; exitCode: number }): void {
    const { metas, endByProject } = get();
    const { projectPath, createdAt = 0 } = metas[id] ?? {};
    // The ended terminal is still in the list, so a count of 1 means that it was the project's
    // last.
    if (projectPath && selectProjectMetas({ metas, projectPath }).length === 1) {
      const key = normalizeProjectPath(projectPath);
      // Two last shells in a row that each end after 500 ms give 1 and then 2. One that lasts 2000
      // ms or longer sets the count back to 0.
      const quickEnds = Date.now() - createdAt < QUICK_END_MS ? (endByProject[key]?.quickEnds ?? 0) + 1 : 0;
      // The last words must be read before `remove`, which forgets the output.
      set({ endByProject: { ...endByProject, [key]: { exitCode, quickEnds, lastWords: lastWords(id) } } });
    }
    remove(id);
  }

  async function hydrate(): Promise<void> {
    // The listeners are registered before the list is requested, so that output and exits during
    // the request aren't missed.
    window.terminalAPI.onData(({ id, data }) => receiveOutput(id, data));
    window.terminalAPI.onExit(noteExit);
    try {
      for (const { id, shell, projectPath, output } of await window.terminalAPI.listTerminals()) {
        restoreOutput(id, output);
        // The kept entry supplies what the host doesn't list, such as the place in a split. The
        // host's own values come last and win.
        upsert({ createdAt: Date.now(), ...kept?.metas[id], id, shell, projectPath });
      }
    } catch (error) {
      logger.error(LogCategory.RENDERER, "hydrate() failed: {}", error);
    }
    set({ isHydrated: true });
  }

  async function start(profile: TerminalProfile | undefined, cwd: string, place?: Partial<TerminalMeta>) {
    // Read before waiting for the host, so the terminal stays with the project that was shown when
    // it was requested. The folder counts only if no project is set.
    const projectPath = get().projectPath ?? cwd;
    const shell = shellOf(profile);
    const options = {
      name: "xterm-256color",
      cwd,
      projectPath,
      cols: 80,
      rows: 24,
      env: { ...profile?.env },
    };
    const id = await window.terminalAPI.create(shell, profile?.args ?? [], options);
    // The host reports a failed start as -1. Throwing here keeps that id out of the list.
    if (id === -1) throw new Error("Failed to create PTY");
    upsert({ id, shell, profileId: profile?.id, createdAt: Date.now(), projectPath, ...place });
    // The panel may show another project by now.
    if (isSameProjectPath(projectPath, get().projectPath)) {
      // A panel that opens meanwhile first gives the focus to the terminal that it had.
      if (isTerminalFocused(get().activeId ?? 0)) awaitTerminal(true);
      set({ activeId: id });
    } else set({ activeByProject: { ...get().activeByProject, [normalizeProjectPath(projectPath)]: id } });
    persistState();
    return id;
  }

  return {
    metas: {},
    activeId: kept?.activeId ?? null,
    projectPath: null,
    activeByProject: {},
    endByProject: {},
    isHydrated: false,
    // The promise is kept even after a failure, so the listeners are never registered twice.
    hydrate: () => (hydrating ??= hydrate()),

    setProject: (path) => {
      const { metas, projectPath, activeId } = get();
      if (isSameProjectPath(path, projectPath)) return;
      const activeByProject = { ...get().activeByProject };
      // Remembers the active terminal of the project being left, so that returning to it shows the
      // same one.
      if (projectPath && activeId) activeByProject[normalizeProjectPath(projectPath)] = activeId;
      const remembered = metas[activeByProject[normalizeProjectPath(path)] ?? 0];
      const own = selectProjectMetas({ metas, projectPath: path });
      // After a reload nothing is remembered yet, but `activeId` may have been kept. It's used
      // only if that terminal belongs to this project.
      const active = remembered ?? own.find(({ id }) => id === activeId) ?? own[0];
      set({ projectPath: path, activeByProject, activeId: active?.id ?? null });
      window.terminalAPI.closeMissingProjects().then(
        (closed) => closed.forEach(remove),
        (error) => logger.error(LogCategory.RENDERER, "closeMissingProjects failed: {}", error),
      );
    },

    createWithProfile: (profile, folder) => start(profile, folder),
    splitWithProfile: (profile, folder) => {
      // The new terminal goes to the right end of the split, even if the active one is further
      // left.
      const last = selectSplitGroup(get()).at(-1);
      const splitGroupId = last?.splitGroupId ?? `split-${Date.now()}-${last?.id}`;
      // A terminal that stood alone becomes position 0 of a new group, and the new one gets 1. A
      // further split gets 2.
      if (last && !last.splitGroupId) upsert({ ...last, splitGroupId, splitPosition: 0 });
      return start(profile, folder, {
        splitGroupId,
        splitPosition: last ? (last.splitPosition ?? 0) + 1 : 0,
      });
    },

    setActive: (id) => {
      if (!get().metas[id] || id === get().activeId) return;
      set({ activeId: id });
      persistState();
    },

    dispose: (id) => {
      // This limit holds only for closing. A shell that ends by itself goes through `noteExit`,
      // which can leave the project without a terminal.
      if (selectProjectMetas(get()).length <= 1)
        return logger.warn(
          LogCategory.TERMINAL,
          "Unable to delete a terminal when only one instance exists.",
        );
      window.terminalAPI.dispose(id);
      remove(id);
    },
  };
});
