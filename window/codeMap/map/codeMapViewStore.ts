/*
 * Remembers for each project path which node the map is focused on and in which view mode, outside
 * the components, so the values outlive a remount. Reading goes through getProjectState, which
 * supplies the top-level default for an unknown path. The setters share one merge, which copies
 * the record and leaves the other projects' entries untouched.
 */
import { useEffect, useRef } from "react";
import { create } from "zustand";
import type { CodeMapProjection, CodeMapViewMode } from "../../../contract";

interface ProjectState {
  focusId: string | null;
  viewMode: CodeMapViewMode;
}

interface CodeMapViewStore {
  projects: Record<string, ProjectState | undefined>;
  getProjectState(path: string): ProjectState;
  setFocusId(path: string, focusId: string | null): void;
  setViewMode(path: string, viewMode: CodeMapViewMode): void;
  resetProjectState(path: string): void;
}

const AT_THE_TOP: ProjectState = { focusId: null, viewMode: "architecture" };

export const useCodeMapViewStore = create<CodeMapViewStore>()((set, get) => {
  const change = (path: string, patch: Partial<ProjectState>) =>
    set({ projects: { ...get().projects, [path]: { ...get().getProjectState(path), ...patch } } });
  return {
    projects: {},
    // Returns the shared constant, not a fresh object, because useProjection selects this value
    // and needs the same reference between renders.
    getProjectState: (path) => get().projects[path] ?? AT_THE_TOP,
    setFocusId: (path, focusId) => change(path, { focusId }),
    setViewMode: (path, viewMode) => change(path, { viewMode }),
    resetProjectState: (path) => change(path, AT_THE_TOP),
  };
});

/**
 * With a breadcrumb of A, B, C, `at(-2)` is B. With one entry or none it's undefined, so the focus
 * becomes null, the top level.
 */
export const goUp = (path: string, { breadcrumb }: CodeMapProjection): void =>
  useCodeMapViewStore.getState().setFocusId(path, breadcrumb.at(-2)?.id ?? null);

/** Closing the tab resets the map's level and view mode, so that it begins at the top level the next time. */
export function useForgetFocus(path: string | null): void {
  const last = useRef(path);
  last.current = path;
  useEffect(() => () => useCodeMapViewStore.getState().resetProjectState(last.current ?? ""), []);
}
