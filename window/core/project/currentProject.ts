import type { ProjectState, ProjectStore } from "./projectStore";

/** The latest project store, for code outside of React. */

let current: ProjectStore | null = null;
let announced: { path: string | null } | null = null;
const listeners = new Set<(state: ProjectState) => void>();

export const setCurrentProjectStore = (store: ProjectStore): void => {
  current = store;
};

/** The state and actions of the open project, or null if no view has created a store yet. */
export const getProjectStoreState = (): ProjectState | null => current?.getState() ?? null;

/** `announceCurrentProject` calls the listener, unless the project is the same as at the last announcement. */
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
      // if a listener fails, the others must still be called
    }
  }
}
