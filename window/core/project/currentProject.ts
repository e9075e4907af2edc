import type { ProjectState, ProjectStore } from "./projectStore";

/** The project store that was provided last, for code outside the views. */

let current: ProjectStore | null = null;
let announced: { path: string | null } | null = null;
const listeners = new Set<(state: ProjectState) => void>();

export const setCurrentProjectStore = (store: ProjectStore): void => {
  current = store;
};

/** The open project's state with its actions, or null before any view has shown one. */
export const getProjectStoreState = (): ProjectState | null => current?.getState() ?? null;

/** Calls the listener with each new store whose project differs from the one before it. */
export function subscribeToProjectStoreChanges(listener: (state: ProjectState) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function announceCurrentProject(): void {
  const state = getProjectStoreState();
  if (!state || (announced && announced.path === state.currentProjectPath)) return;
  announced = { path: state.currentProjectPath };
  for (const listener of [...listeners]) {
    try {
      listener(state);
    } catch {
      // a listener that fails must not keep the others from being called
    }
  }
}
