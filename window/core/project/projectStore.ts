/*
 * Holds the state of the open project in a zustand store that works without React. Opening a path
 * replaces the project's fields with the values stored for it, binds the window to it and puts it
 * on the list of recent projects. The setters write through to the project's storage, so they
 * apply to whichever project is open at that moment. Git status isn't stored but fetched from the
 * host, and has to be requested separately after a project is opened.
 */
import { createStore, type StoreApi } from "zustand";
import type { ProjectGitStatus } from "../../../contract";
import { normalizePath } from "../paths/normalizePath";
import { getProjectStorageItem, setProjectStorageItem } from "../storage/projectStorage";
import { rememberRecentProject } from "./recentProjects";

interface ProjectFields {
  /** the canonical path, or null if no project is open */
  currentProjectPath: string | null;
  projectDescription: string | null;
  /** the progress of generating the description, from 0 to 1 */
  appDescriptionProgress: number;
  hasAppDescriptionGenerated: boolean;
  gitStatus: ProjectGitStatus | null;
}

interface ProjectActions {
  /** opens another project in this window, or closes the current one */
  setCurrentPath(path: string | null): void;
  setProjectDescription(text: string | null): void;
  setAppDescriptionProgress(progress: number): void;
  setHasAppDescriptionGenerated(generated: boolean): void;
  fetchGitStatus(): Promise<void>;
}

export type ProjectState = ProjectFields & ProjectActions;
export type ProjectStore = StoreApi<ProjectState>;

/**
 * Stands in for the status when the host's request fails, so that `gitStatus` doesn't keep an
 * outdated value.
 */
const NO_GIT: ProjectGitStatus = {
  hasGitFolder: false,
  gitCliInstalled: false,
  ghCliInstalled: false,
  glabCliInstalled: false,
};

export const createProjectStore = (projectPath: string | null | undefined): ProjectStore =>
  createStore<ProjectState>()((set, get) => {
    /** Sets a field and stores its value for the open project. */
    const setStored = <
      Name extends "projectDescription" | "appDescriptionProgress" | "hasAppDescriptionGenerated",
    >(
      name: Name,
      value: ProjectFields[Name],
    ): void => {
      set({ [name]: value });
      const { currentProjectPath } = get();
      // Null is kept in memory only and leaves the stored value as it was. Without an open
      // project, nothing is stored.
      if (currentProjectPath && value !== null) setProjectStorageItem(currentProjectPath, name, value);
    };

    // The git request that is still running, shared by callers that ask about the same project
    // meanwhile.
    let reading: { project: string; status: Promise<ProjectGitStatus> } | undefined;

    // A new store starts with these fixed values. `setCurrentPath` is what reads the stored ones.
    return {
      currentProjectPath: normalizePath(projectPath) || null,
      projectDescription: null,
      appDescriptionProgress: 0,
      hasAppDescriptionGenerated: false,
      gitStatus: null,

      setCurrentPath: (path) => {
        const project = normalizePath(path) || null;
        // `get()` still returns the old state while this object is built, so the comparison is
        // between the new path and the previous one. Reopening the same path keeps its git status.
        set({
          currentProjectPath: project,
          projectDescription: read(project, "projectDescription") ?? "",
          appDescriptionProgress: read(project, "appDescriptionProgress") ?? 0,
          hasAppDescriptionGenerated: read(project, "hasAppDescriptionGenerated") ?? false,
          ...(project === get().currentProjectPath ? {} : { gitStatus: null }),
        });
        const host = globalThis.window?.hostAPI;
        const bound = project ? host?.saveWindowProject(project) : host?.clearWindowProject();
        // The store has already changed, so a failure to bind the window doesn't undo the opening.
        bound?.catch(() => {});
        if (project) void rememberRecentProject(project);
      },

      setProjectDescription: (text) => setStored("projectDescription", text),
      setAppDescriptionProgress: (progress) => setStored("appDescriptionProgress", progress),
      setHasAppDescriptionGenerated: (generated) => setStored("hasAppDescriptionGenerated", generated),

      fetchGitStatus: async () => {
        const project = get().currentProjectPath;
        if (!project) return set({ gitStatus: null });
        const ask = globalThis.window?.hostAPI?.project?.getGitStatus;
        if (!ask) return;
        if (reading?.project !== project) reading = { project, status: ask(project).catch(() => NO_GIT) };
        const shared = reading;
        const gitStatus = await shared.status;
        // A newer request for another project may have taken this place, and must not be cleared
        // by the older one.
        if (reading === shared) reading = undefined;
        // Another project may have been opened while git was running.
        if (get().currentProjectPath === project) set({ gitStatus });
      },
    };
  });

/**
 * Null means that no value is there, so callers can use `??` without losing a stored 0, false or
 * "".
 */
const read = <Value extends string | number | boolean>(project: string | null, name: string): Value | null =>
  project === null ? null : getProjectStorageItem<Value>(project, name);
