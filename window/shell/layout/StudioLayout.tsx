/*
 * Arranges the studio: the sidebar on the left, and on the right the panes, over which a studio
 * page can lie. The panes stay mounted but inert while they are covered, so they keep their state
 * and can't take focus or clicks. A window without a project has no panes and always shows the
 * page router. The width of the sidebar is shared with the code layout, but its collapsed state is
 * in a store of its own.
 */
import { useEffect } from "react";
import { useTabStoreContext } from "../../chat";
import { useTranslation } from "../../i18n";
import { HiddenHeading, ResizableSplitPane } from "../../kit";
import {
  StudioChatHeader,
  StudioPageRouter,
  StudioPendingActionRunner,
  StudioReopenPanel,
  StudioSidebar,
  useStudioPage,
  useStudioSidebarStore,
} from "../../studio";
import { focusActivePane, PaneHeaderContext, PaneTreeView } from "../../workspace";
import { useDocsViewerStore } from "../docs/docsViewerStore";
import { TAB_KINDS } from "../features/tabKinds";
import { BugReportModal } from "../reports/BugReportModal";
import { StudioCompanion, StudioCompanionButton } from "../sidePanel/companionButton";
import styles from "./AppLayout.module.css";
import { MIN_LEFT_WIDTH, useLayoutStore } from "./layoutStore";

/** Opens the documentation at the studio's page, from which the user can go back to the first page. */
function openStudioHelp(): void {
  // `getState` reads the actions without subscribing, which is needed outside a component. `open`
  // comes before `navigate`, so the studio's page is entered after the viewer has opened.
  const { open, navigate } = useDocsViewerStore.getState();
  open();
  navigate("studio.md");
}

/** The studio layout: its sidebar, and the panes or a page that covers them. */
export function StudioLayout({ projectPath }: { projectPath: string | null }) {
  const { t } = useTranslation();
  const { leftWidth, setLeftWidth } = useLayoutStore();
  // The split pane is told that it is never collapsed. A collapsed sidebar is moved off screen
  // through `leftOffscreen` instead, and `StudioReopenPanel` then appears in the main area.
  const { collapsed, setCollapsed, toggleCollapsed } = useStudioSidebarStore();
  // With a project and the page "none" this is false and the panes can be used. Any other page, or
  // no project, makes it true.
  const isCovered = useStudioPage() !== "none" || !projectPath;
  const store = useTabStoreContext();
  // The page that has just closed had the focus.
  useEffect(() => {
    // When a focused element is removed, the focus falls back to the body. Testing for that moves
    // the focus only if it was lost, and leaves it alone if the user has already put it elsewhere.
    if (!isCovered && document.activeElement === document.body) focusActivePane(store);
  }, [isCovered, store]);
  return (
    <div className={styles.layout}>
      <header>
        <HiddenHeading as="h1">{t("settings:workspaceMode.mode.studio")}</HiddenHeading>
      </header>
      <ResizableSplitPane
        left={
          <StudioSidebar
            currentPath={projectPath}
            onOpenHelp={openStudioHelp}
            companionButton={<StudioCompanionButton hasProject={projectPath !== null} />}
          />
        }
        right={
          <div className={styles.besideCompanion}>
            <main className={styles.studio} data-collapsed={collapsed || undefined}>
              <div className={styles.main} inert={isCovered}>
                <PaneHeaderContext value={StudioChatHeader}>
                  {projectPath && <PaneTreeView tabKinds={TAB_KINDS} />}
                </PaneHeaderContext>
              </div>
              {isCovered && <StudioPageRouter currentPath={projectPath} />}
              {collapsed && <StudioReopenPanel />}
            </main>
            {projectPath && <StudioCompanion />}
          </div>
        }
        leftWidth={leftWidth}
        setLeftWidth={setLeftWidth}
        minLeftWidth={MIN_LEFT_WIDTH}
        isCollapsed={false}
        setIsCollapsed={setCollapsed}
        leftOffscreen={collapsed}
        onDragCollapse={() => setCollapsed(true)}
        handleCollapse={toggleCollapsed}
        leftGround={collapsed ? undefined : "var(--vantre-unifiedUi-sidebarSurface)"}
      />
      <StudioPendingActionRunner />
      {/* With a project, `PROJECT_OVERLAYS` contains this dialog. The user can send feedback without a
          project too. */}
      {!projectPath && <BugReportModal projectPath="" />}
    </div>
  );
}
