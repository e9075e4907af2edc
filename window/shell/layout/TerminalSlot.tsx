import { type ReactNode, useEffect, useRef, useState } from "react";
import { promptInputStore } from "../../chat";
import { ResizableVerticalSplitPane, takeLostFocus } from "../../kit";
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
  const isGone = isCollapsed && hidesStrip;
  const [seenIn, setSeenIn] = useState<string>();
  if (seenIn !== projectPath && !isGone) setSeenIn(projectPath);
  const wasGone = useRef(isGone);
  // Who hides the terminal from inside it goes on writing in the chat or, with none in view, from the tabs.
  useEffect(() => {
    const { activeElement: focused, body } = document;
    const hadFocus = focused === body || focused?.closest('[data-testid="terminal-panel"]');
    if (isGone && !wasGone.current && hadFocus) {
      promptInputStore.getState().requestFocus();
      takeLostFocus(document.querySelector<HTMLElement>('[data-pane-id] [role="tab"][aria-selected="true"]'));
    }
    wasGone.current = isGone;
  }, [isGone]);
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
