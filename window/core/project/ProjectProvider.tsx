import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo } from "react";
import { useStore } from "zustand";
import { announceCurrentProject, setCurrentProjectStore } from "./currentProject";
import { createProjectStore, type ProjectState, type ProjectStore } from "./projectStore";

const ProjectStoreContext = createContext<ProjectStore | null>(null);

export interface ProjectProviderProps {
  projectPath: string | null | undefined;
  children: ReactNode;
}

/**
 * Provides the store of the open project to its children. If the user opens another project, the store stays
 * and its content changes. Only a new `projectPath` creates a new store.
 */
export function ProjectProvider({ projectPath, children }: ProjectProviderProps) {
  const store = useMemo(() => {
    const created = createProjectStore(projectPath);
    setCurrentProjectStore(created);
    return created;
  }, [projectPath]);

  useLayoutEffect(() => {
    // Set in an effect too, since React may also create a store for a render that is never shown.
    setCurrentProjectStore(store);
    announceCurrentProject();
  }, [store]);
  const shownPath = useStore(store, (state) => state.currentProjectPath);
  useEffect(() => {
    if (shownPath) void store.getState().fetchGitStatus();
  }, [store, shownPath]);

  return <ProjectStoreContext.Provider value={store}>{children}</ProjectStoreContext.Provider>;
}

export function useProjectStore<Slice>(selector: (state: ProjectState) => Slice): Slice {
  const store = useContext(ProjectStoreContext);
  if (!store) throw new Error("useProjectStore must be inside <ProjectProvider>");
  return useStore(store, selector);
}

export const useCurrentProjectPath = () => useProjectStore((state) => state.currentProjectPath);
export const useProjectDescription = () => useProjectStore((state) => state.projectDescription);
export const useAppDescriptionProgress = () => useProjectStore((state) => state.appDescriptionProgress);
export const useHasAppDescriptionGenerated = () =>
  useProjectStore((state) => state.hasAppDescriptionGenerated);
export const useSetProjectDescription = () => useProjectStore((state) => state.setProjectDescription);
export const useSetAppDescriptionProgress = () => useProjectStore((state) => state.setAppDescriptionProgress);
export const useSetHasAppDescriptionGenerated = () =>
  useProjectStore((state) => state.setHasAppDescriptionGenerated);
