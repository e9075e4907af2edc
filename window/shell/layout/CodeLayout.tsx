/*
 * Arranges the code workspace. The side panel is on the left of a split pane, and on the right
 * `TerminalSlot` places the terminal below the panes. Widths and collapsed states come from the
 * layout store, so the buttons and the dragged divider act on the same values.
 */
import { useOrbStageStore } from "../../companion";
import { pathBaseName } from "../../files";
import { HiddenHeading, ResizableSplitPane } from "../../kit";
import { PaneTreeView } from "../../workspace";
import { TAB_KINDS } from "../features/tabKinds";
import { SidePanelColumn } from "../sidePanel/SidePanelColumn";
import { SidePanelZones } from "../sidePanel/SidePanelZones";
import styles from "./AppLayout.module.css";
import { MIN_LEFT_WIDTH, useIsTopCollapsed, useLayoutStore } from "./layoutStore";
import { TerminalSlot } from "./TerminalSlot";

/** The layout for code: a column of buttons, the side panel, the panes and the terminal. */
export function CodeLayout({ projectPath }: { projectPath: string }) {
  const { leftWidth, setLeftWidth, setTopCollapsed, scmOpen, setScmOpen } = useLayoutStore();
  const isTopCollapsed = useIsTopCollapsed();
  const orbStage = useOrbStageStore(({ stage }) => stage);
  // React writes a boolean `data-` attribute as "true" or "false", so `data-assembling` is present
  // in every stage and styles must test its value.
  const isAssembling = ["farewell", "hold", "entering", "docked"].includes(orbStage);
  return (
    <div className={styles.layout} data-orb={orbStage} data-assembling={isAssembling}>
      <header>
        <HiddenHeading as="h1">{pathBaseName(projectPath) || projectPath}</HiddenHeading>
      </header>
      <SidePanelColumn />
      <ResizableSplitPane
        left={<SidePanelZones projectPath={projectPath} />}
        right={
          <TerminalSlot projectPath={projectPath}>
            <main className={styles.main}>
              <PaneTreeView tabKinds={TAB_KINDS} />
            </main>
          </TerminalSlot>
        }
        leftWidth={leftWidth}
        setLeftWidth={setLeftWidth}
        minLeftWidth={MIN_LEFT_WIDTH}
        isCollapsed={isTopCollapsed && !scmOpen}
        setIsCollapsed={(isCollapsed) => {
          // The left side has two parts and counts as collapsed only when the top is collapsed and
          // source control is closed.
          setTopCollapsed(isCollapsed);
          // Closing both is needed to collapse the side: with `scmOpen` still true, `isCollapsed`
          // would stay false. Expanding opens just the top part and leaves source control as it
          // was.
          if (isCollapsed) setScmOpen(false);
        }}
        handleCollapse={() => setTopCollapsed(!isTopCollapsed)}
        leftGround="var(--vantre-unifiedUi-sidebarSurface)"
      />
    </div>
  );
}
