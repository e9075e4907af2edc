import { create } from "zustand";
import type { ChatMetadata, StudioProject } from "../../../contract";
import { dropTabStore, isSameProjectPath, peekChatRegistryStore, type StudioMode } from "../../chat";
import { getProjectStoreState, useIsStudioMode } from "../../core";
import { closeFilesOf } from "../../workspace";

export type StudioPage = "none" | "projects" | "project" | "dispatch";

export interface NewChatOptions {
  studioMode?: StudioMode;
  /** the chat's first message, which is sent at once */
  prompt?: string;
  /** tells whether a new chat has taken the prompt */
  onTextTaken?(isTaken: boolean): void;
}

export type StudioProjectAction = { projectPath: string } & (
  | ({ kind: "newChat" } & NewChatOptions)
  | { kind: "openChat"; chatId: string }
  | { kind: "newRoutine" }
  | { kind: "openRoutine"; routineId: string }
  | { kind: "openTab"; type: "routines" | "apps" }
);

interface StudioProjectsStore {
  /** archived ones included */
  projects: StudioProject[];
  status: "idle" | "loading" | "ready" | "error";
  chatsByProject: Record<string, ChatMetadata[] | undefined>;
  /** the sidebar's open blocks */
  expanded: Record<string, boolean | undefined>;
  /** the folder of the chats that belong to no project */
  looseRoot: string | null;
  looseProject: StudioProject | null;
  page: StudioPage;
  /** the page that was open before a document was shown; it returns when the document is closed */
  pageBehind: StudioPage;
  /** whether the projects page should open the dialog for a new project */
  createRequested: boolean;
  pendingAction: StudioProjectAction | null;

  refresh(): Promise<void>;
  ensureLooseRoot(): Promise<string | null>;
  loadChats(path: string): Promise<void>;
  changeChatRows(path: string, change: (rows: ChatMetadata[]) => ChatMetadata[]): void;
  setExpanded(path: string, isExpanded: boolean): void;
  openPage(page: StudioPage): void;
  leaveForDocument(): void;
  returnFromDocument(): void;
  openProjectPage(path: string): void;
  requestNewProject(): void;
  /** Opens the action's project. The action runs once that project's tabs are loaded. */
  requestInProject(action: StudioProjectAction): void;
}

export const useStudioProjectsStore = create<StudioProjectsStore>((set, get) => {
  async function refreshLooseProject(): Promise<void> {
    const looseProject = await window.hostAPI.studioLooseProject().catch(() => null);
    if (looseProject) set({ looseProject });
  }
  const goTo = (path: string) => {
    const window = getProjectStoreState();
    if (window?.currentProjectPath !== path) window?.setCurrentPath(path);
  };

  /**
   * The last read. The next one waits for it, because an older result that arrives late would miss new
   * projects.
   */
  let reading = Promise.resolve();
  async function readProjects(): Promise<void> {
    try {
      const projects = await window.hostAPI.studioListProjects();
      const gone = get().projects.filter(
        (known) => !projects.some(({ path, madeAt }) => path === known.path && madeAt === known.madeAt),
      );
      if (await isShownRenamed(gone)) return set({ status: "ready" });
      await forget(gone);
      set({ projects, status: "ready" });
    } catch {
      set({ status: "error" });
    }
  }
  /**
   * Whether the window's project is missing because its folder was renamed. The host then loads the page anew once its
   * replies are complete. Until then, the page knows all projects by their old paths.
   */
  async function isShownRenamed(gone: StudioProject[]): Promise<boolean> {
    const shown = getProjectStoreState()?.currentProjectPath;
    if (!gone.some(({ path }) => isSameProjectPath(shown, path))) return false;
    return !isSameProjectPath(shown, await window.hostAPI.getWindowProject());
  }
  /**
   * Deletes this window's data on deleted projects: a new project may get the same folder, and mustn't show their
   * chats.
   */
  async function forget(gone: StudioProject[]): Promise<void> {
    const shown = getProjectStoreState();
    if (gone.some(({ path }) => isSameProjectPath(shown?.currentProjectPath, path))) {
      set({ page: "projects" });
      shown?.setCurrentPath(null);
      // Waits until the window has left the project, because visible data isn't deleted.
      await new Promise((resolve) => setTimeout(resolve));
    }
    for (const { path, external } of gone) {
      dropTabStore(path);
      if (!external) closeFilesOf(path);
      peekChatRegistryStore(path)?.getState().replaceAllChats([]);
      get().changeChatRows(path, () => []);
    }
  }

  return {
    projects: [],
    status: "idle",
    chatsByProject: {},
    expanded: {},
    looseRoot: null,
    looseProject: null,
    page: "none",
    pageBehind: "none",
    createRequested: false,
    pendingAction: null,

    refresh: async () => {
      set({ status: "loading" });
      reading = reading.then(readProjects);
      await reading;
      if (get().looseRoot) void refreshLooseProject();
    },
    ensureLooseRoot: async () => {
      if (get().looseRoot) return get().looseRoot;
      const looseRoot = await window.hostAPI.studioLooseRoot().catch(() => null);
      if (!looseRoot) return null;
      set({ looseRoot });
      void get().loadChats(looseRoot);
      await refreshLooseProject();
      return looseRoot;
    },
    loadChats: async (path) => {
      const chats = await window.hostAPI.chatGetAllChats(path).catch(() => null);
      // A failed read doesn't mean that there are no chats.
      if (!chats) return;
      // Leaves out the chats of sub-agents, which belong to the chat that started them.
      const rows = chats.filter(({ sessionType = "normal" }) => sessionType === "normal");
      set({ chatsByProject: { ...get().chatsByProject, [path]: rows } });
    },
    changeChatRows: (path, change) => {
      const { chatsByProject } = get();
      const key = Object.keys(chatsByProject).find((known) => isSameProjectPath(known, path));
      if (key) set({ chatsByProject: { ...chatsByProject, [key]: change(chatsByProject[key] ?? []) } });
    },
    setExpanded: (path, isExpanded) => {
      set({ expanded: { ...get().expanded, [path]: isExpanded } });
      if (isExpanded) void get().loadChats(path);
    },
    openPage: (page) => {
      set({ page, pageBehind: "none" });
      if (page === "projects") void get().refresh();
    },
    leaveForDocument: () => set({ page: "none", pageBehind: get().page }),
    returnFromDocument: () => set({ page: get().pageBehind, pageBehind: "none" }),
    openProjectPage: (path) => {
      set({ page: "project", pageBehind: "none" });
      goTo(path);
    },
    requestNewProject: () => {
      set({ createRequested: true });
      get().openPage("projects");
    },
    requestInProject: (action) => {
      if (findStudioProject(get(), action.projectPath)?.archivedAt) return;
      set({ page: "none", pageBehind: "none", pendingAction: action });
      goTo(action.projectPath);
    },
  };
});

export const findStudioProject = (
  { projects, looseProject }: Pick<StudioProjectsStore, "projects" | "looseProject">,
  path: string,
): StudioProject | undefined =>
  [...projects, ...(looseProject ? [looseProject] : [])].find((project) =>
    isSameProjectPath(project.path, path),
  );

/**
 * Whether the path is a project of the studio that isn't archived. The folder for chats without a project doesn't
 * count.
 */
export const isStudioProject = (path: string | null | undefined): boolean =>
  !!path &&
  useStudioProjectsStore
    .getState()
    .projects.some((project) => !project.archivedAt && isSameProjectPath(project.path, path));

/** Whether the studio can show this folder: it's one of its projects, or the folder for chats without a project. */
export function isAtHomeInStudio(path: string | null | undefined): boolean {
  const { looseRoot } = useStudioProjectsStore.getState();
  // Until the studio has opened, `looseRoot` is unknown and every folder counts. `enterStudio` later closes one that
  // doesn't belong there.
  return !!path && (isStudioProject(path) || looseRoot === null || isSameProjectPath(looseRoot, path));
}

export const useStudioProjects = (): StudioProject[] => useStudioProjectsStore(({ projects }) => projects);
export const useStudioPage = (): StudioPage => useStudioProjectsStore(({ page }) => page);
/** Whether a page of the studio covers the tabs. The code layout has no such pages. */
export function useAreTabsCovered(): boolean {
  const page = useStudioPage();
  return useIsStudioMode() && page !== "none";
}
