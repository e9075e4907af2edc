/*
 * Draws the studio's side panel and triggers the reads that keep it up to date. Mounting loads the
 * project list and the folder for loose chats, and then closes a folder that doesn't belong in the
 * studio. Gaining focus reads again, and a change of the current project opens its block. The
 * loads put their results into the shared store, from which the sections draw their rows, so
 * nothing is handed back to the effects.
 */
import { type ReactNode, useEffect, useState } from "react";
import { getProjectStoreState, useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { IconButton, SidePanelIcon, useWindowEvent } from "../../kit";
import { useChatStatus } from "../../workspace";
import { StudioModeSwitch } from "../frame/StudioModeSwitch";
import { newChatHere, newLooseChat } from "../store/projectActions";
import { STUDIO_SIDEBAR_PANEL_ID, useStudioSidebarStore } from "../store/sidebarStore";
import {
  isAtHomeInStudio,
  isStudioProject,
  useAreTabsCovered,
  useStudioProjects,
  useStudioProjectsStore,
} from "../store/studioProjectsStore";
import { useOrderedChatRows } from "../store/useProjectChatRows";
import { ChatRow } from "./ChatRow";
import { ProjectBlock } from "./ProjectBlock";
import { ScheduledSection } from "./ScheduledSection";
import { Section } from "./Section";
import { StudioNav } from "./StudioNav";
import { StudioSidebarFooter } from "./StudioSidebarFooter";
import styles from "./sidebar.module.css";

export function StudioSidebar({
  currentPath,
  onOpenHelp,
  companionButton,
}: {
  currentPath: string | null;
  onOpenHelp(): void;
  companionButton: ReactNode;
}) {
  const { t } = useTranslation();
  const { collapsed, toggleCollapsed } = useStudioSidebarStore();
  // Runs once per mount. `catchUp` is defined outside the component, so the cleanup removes the
  // very function that was added.
  useEffect(() => {
    void enterStudio();
    window.addEventListener("focus", catchUp);
    return () => window.removeEventListener("focus", catchUp);
  }, []);
  useWindowEvent("new-tab", newChatHere);
  // `setExpanded` also loads the chats. On a change from A to B, the cleanup first reloads A, then
  // B is expanded and loaded.
  useEffect(() => {
    if (!currentPath) return;
    const { setExpanded, loadChats } = useStudioProjectsStore.getState();
    setExpanded(currentPath, true);
    // Reloads the chats of the project that is left. A chat in its first turn was listed only because the
    // project was open, and would otherwise disappear.
    return () => void loadChats(currentPath);
  }, [currentPath]);

  // A collapsed panel stays mounted, so its effects and listeners go on. `inert` keeps its
  // controls out of reach of the keyboard and of assistive technology.
  return (
    <aside id={STUDIO_SIDEBAR_PANEL_ID} className={styles.sidebar} inert={collapsed}>
      <div className={styles.bar}>
        <StudioModeSwitch />
        <IconButton
          icon={SidePanelIcon}
          label={t("common:studio.sidebar.collapsePanel")}
          aria-expanded={!collapsed}
          aria-controls={STUDIO_SIDEBAR_PANEL_ID}
          data-testid="studio-sidebar-collapse-toggle"
          onClick={toggleCollapsed}
        />
      </div>
      <div className={styles.body}>
        <StudioNav />
        <ScheduledSection />
        <ProjectsSection currentPath={currentPath} />
        <LooseChatsSection />
      </div>
      <StudioSidebarFooter onOpenHelp={onOpenHelp}>{companionButton}</StudioSidebarFooter>
    </aside>
  );
}

/** Closes the window's folder if it isn't a project of the studio. */
async function enterStudio(): Promise<void> {
  const { refresh, ensureLooseRoot, openPage } = useStudioProjectsStore.getState();
  // Noted before the wait, so that the check below can tell whether the window has changed its
  // project meanwhile.
  const path = getProjectStoreState()?.currentProjectPath;
  // Both results are needed for `isAtHomeInStudio`: it accepts every folder while the loose root
  // is unknown, and recognises a project only by the loaded list.
  await Promise.all([ensureLooseRoot(), refresh()]);
  // After a failed read, a real project could be missing from the list and would be closed by
  // mistake. The mode is read anew because the user may have left the studio during the wait.
  if (
    useGlobalStore.getState().workspaceMode !== "studio" ||
    useStudioProjectsStore.getState().status === "error"
  )
    return;
  // If `refresh` has itself left a deleted project, the paths differ and nothing more is closed.
  if (!path || path !== getProjectStoreState()?.currentProjectPath || isAtHomeInStudio(path)) return;
  openPage("projects");
  getProjectStoreState()?.setCurrentPath(null);
}

/**
 * Updates the projects, which another window may have changed. A message to a deleted project would create its folder
 * again.
 */
async function catchUp(): Promise<void> {
  const { refresh, expanded, looseRoot, loadChats } = useStudioProjectsStore.getState();
  // A known project gets the full check, because another window may have archived it: `refresh`
  // alone would keep it open, whereas `enterStudio` closes it. In other cases reading the list is
  // enough.
  await (isStudioProject(getProjectStoreState()?.currentProjectPath) ? enterStudio() : refresh());
  // `expanded` dates from before the wait, but `isStudioProject` looks at the new list, so blocks
  // of projects that are now deleted or archived aren't loaded.
  for (const path of Object.keys(expanded)) if (expanded[path] && isStudioProject(path)) void loadChats(path);
  if (looseRoot) void loadChats(looseRoot);
}

function ProjectsSection({ currentPath }: { currentPath: string | null }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  // Filtered here and not in the store's selector, which would return a new array each time and so
  // look changed on every update of the store.
  const projects = useStudioProjects().filter(({ archivedAt }) => !archivedAt);
  return (
    <Section
      title={t("common:studio.sidebar.projects")}
      count={projects.length}
      empty={t("common:studio.sidebar.noProjects")}
      isOpen={isOpen}
      onToggle={setOpen}
      add={{
        label: t("common:studio.projects.newProject"),
        onClick: useStudioProjectsStore.getState().requestNewProject,
      }}
    >
      {projects.map((project) => (
        <ProjectBlock key={project.path} project={project} isCurrent={project.path === currentPath} />
      ))}
    </Section>
  );
}

function LooseChatsSection() {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  const path = useStudioProjectsStore(({ looseRoot }) => looseRoot) ?? "";
  const { rows, pins } = useOrderedChatRows(path);
  const statusOf = useChatStatus(useAreTabsCovered());
  return (
    <Section
      title={t("common:studio.sidebar.chats")}
      count={rows.length}
      empty={t("common:studio.sidebar.noLooseSessions")}
      isOpen={isOpen}
      onToggle={setOpen}
      add={{ label: t("common:studio.sidebar.newLooseChat"), onClick: newLooseChat }}
    >
      {rows.map(({ id, title }) => (
        <ChatRow key={id} path={path} id={id} title={title} pins={pins} status={statusOf(id)} isLoose />
      ))}
    </Section>
  );
}
