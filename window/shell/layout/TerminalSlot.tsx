import { type ReactNode, useState } from "react";
import { ResizableVerticalSplitPane } from "../../kit";
import { TerminalPane, useTerminalRequests } from "../../panels";
import {
  DEFAULT_TERMINAL_HEIGHT,
  MIN_TERMINAL_HEIGHT,
  useIsTerminalCollapsed,
  useLayoutStore,
  useLayoutViewMode,
} from "./layoutStore";

/** The main area with the terminal panel below it. No shell is started before the panel is first seen. */
export function TerminalSlot({ projectPath, children }: { projectPath: string; children: ReactNode }) {
  const { bottomHeight, setBottomHeight, setTerminalCollapsed, toggleTerminal } = useLayoutStore();
  const isCollapsed = useIsTerminalCollapsed();
  const hidesStrip = useLayoutViewMode() === "chat";
  const [seenIn, setSeenIn] = useState<string>();
  if (seenIn !== projectPath && !(isCollapsed && hidesStrip)) setSeenIn(projectPath);
  useTerminalRequests(projectPath, () => setTerminalCollapsed(false));
  return (
    <ResizableVerticalSplitPane
      top={children}
      bottom={
        seenIn === projectPath && (
          <TerminalPane
            key={projectPath}
            projectPath={projectPath}
            isCollapsed={isCollapsed}
            onToggleCollapse={toggleTerminal}
          />
        )
      }
      bottomHeight={bottomHeight}
      setBottomHeight={setBottomHeight}
      minBottomHeight={MIN_TERMINAL_HEIGHT}
      defaultExpandedHeight={DEFAULT_TERMINAL_HEIGHT}
      isCollapsed={isCollapsed}
      setIsCollapsed={setTerminalCollapsed}
      handleCollapse={toggleTerminal}
      hideWhenCollapsed={hidesStrip}
    />
  );
}
