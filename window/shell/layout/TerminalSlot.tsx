/*
 * Places the terminal panel below the content it is given and decides when the panel exists, when
 * it is reduced to a strip and when it is hidden entirely. The collapsed state and the height live
 * in the layout store, while the project for which the panel has been shown is remembered here.
 * Requests for the terminal expand the panel.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTabStoreContext } from "../../chat";
import { ResizableVerticalSplitPane } from "../../kit";
import { TerminalPane, useTerminalRequests } from "../../panels";
import { focusActivePane } from "../../workspace";
import {
  DEFAULT_TERMINAL_HEIGHT,
  MIN_TERMINAL_HEIGHT,
  useIsTerminalCollapsed,
  useLayoutStore,
  useLayoutViewMode,
} from "./layoutStore";

/** The main area with the terminal panel below it. No shell is started until the panel is first shown. */
export function TerminalSlot({ projectPath, children }: { projectPath: string; children: ReactNode }) {
  const { bottomHeight, setBottomHeight, setTerminalCollapsed, toggleTerminal } = useLayoutStore();
  const isCollapsed = useIsTerminalCollapsed();
  const hidesStrip = useLayoutViewMode() === "chat";
  // A collapsed panel normally leaves a strip. It is gone completely only in the "chat" view mode,
  // which hides the strip too.
  const isGone = isCollapsed && hidesStrip;
  const [seenIn, setSeenIn] = useState<string>();
  // Setting state during rendering makes React render again at once, and the first condition stops
  // the repetition. After a switch from project A to B with the panel gone, `seenIn` is still A,
  // so B gets no terminal until its panel shows.
  if (seenIn !== projectPath && !isGone) setSeenIn(projectPath);
  // Starts with the current value, so a panel that is already hidden on mount doesn't count as
  // having just been hidden.
  const wasGone = useRef(isGone);
  const store = useTabStoreContext();
  // If the terminal had the focus when it was hidden, the active pane gets it.
  useEffect(() => {
    const { activeElement: focused, body } = document;
    // The body counts as well, because the browser may already have taken the focus from the
    // hidden element.
    const hadFocus = focused === body || focused?.closest('[data-testid="terminal-panel"]');
    if (isGone && !wasGone.current && hadFocus) focusActivePane(store);
    // Updated after the comparison, so that the next run sees the state of this one.
    wasGone.current = isGone;
  }, [isGone, store]);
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
