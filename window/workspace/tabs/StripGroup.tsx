/*
 * Connects one tab group to its header: it works out which tabs to draw, how many chats are
 * generating and whether a hidden tab has news. The parent passes in how a tab is drawn and what a
 * new chat or the menu does, while collapsing and renaming go straight to the tab actions.
 */
import type { MouseEvent, ReactNode } from "react";
import { type Tab, type TabGroup, useChatStore, useTabActions } from "../../chat";
import type { useTabDragDrop } from "./dragAndDrop/useTabDragDrop";
import { TabGroupHeader } from "./faces/TabGroupHeader";
import { TabPlusButton } from "./faces/TabPlusButton";
import { useTabStatuses } from "./tabStatusStore";

interface StripGroupProps {
  group: TabGroup;
  tabs: readonly Tab[];
  /** the tab that the pane shows */
  activeTabId: string | null;
  isVertical: boolean;
  drag: ReturnType<typeof useTabDragDrop>;
  drawTab: (tab: Tab, groupColor: string) => ReactNode;
  onNewChat: () => void;
  onContextMenu: (event: MouseEvent, group: TabGroup) => void;
}

/** A tab group. When collapsed, it still shows the pane's current tab, and the status of the others. */
export function StripGroup(props: StripGroupProps) {
  const { group, tabs, activeTabId, isVertical, drag } = props;
  const { id, color, isCollapsed } = group;
  const { toggleGroupCollapsed, renameGroup } = useTabActions();
  // Counts only this group's chats: with chats A and B, a file F and generating ids A and X, it
  // gives 1. The header gets 0 while the group is open, since each tab then shows its own status.
  const generatingCount = useChatStore(
    ({ generatingSessionIds }) =>
      tabs.filter((tab) => tab.type === "chat" && generatingSessionIds.includes(tab.id)).length,
  );
  // A collapsed group without the pane's current tab draws no tabs.
  const visible = isCollapsed ? tabs.filter((tab) => tab.id === activeTabId) : tabs;
  const statuses = useTabStatuses();
  // Say A is current and B has a status: collapsed, B is hidden, so this is true. Open, nothing is
  // hidden and it is false.
  const hasHiddenNews = tabs.some((tab) => statuses.has(tab.id) && !visible.includes(tab));
  return (
    <TabGroupHeader
      group={group}
      tabCount={tabs.length}
      generatingCount={isCollapsed ? generatingCount : 0}
      isBreathing={hasHiddenNews}
      hasActiveTab={tabs.some((tab) => tab.id === activeTabId)}
      isVertical={isVertical}
      onToggleCollapsed={toggleGroupCollapsed}
      onRename={renameGroup}
      onContextMenu={props.onContextMenu}
      groupDragProps={drag.getGroupDragProps(id)}
      plusButton={
        <TabPlusButton
          groupId={id}
          groupColor={color}
          isDragging={drag.isDragging}
          dropZoneProps={drag.getEndDropZoneProps(id)}
          onClick={props.onNewChat}
        />
      }
    >
      {visible.map((tab) => props.drawTab(tab, color))}
    </TabGroupHeader>
  );
}
