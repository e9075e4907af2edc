/*
 * Draws the tab strip of one pane and joins its parts: tabs and groups, drag and drop, scrolling,
 * menus, closing and new chats. The tabs come from useStripTabs, and changes go back through the
 * tab store, so the strip itself keeps only which menu is open. Selecting a tab updates the store
 * first and moves the focus last. The layout decides where the plus and split buttons go: at the
 * head of a vertical rail, or in and after the row of tabs.
 */
import { type CSSProperties, type MouseEvent, useCallback, useEffect, useState } from "react";
import { ROOT_PANE_ID } from "../../../contract";
import { chatStore, type Tab, useIsWaitingForInitialChat, useTabStoreContext } from "../../chat";
import { useEnableTabVerticalLayout, usePaneLayoutStore, useVerticalTabRailWidth } from "../../core";
import { focusActivePane } from "../panes/focusActivePane";
import { useTabClosing } from "./closing/useTabClosing";
import { useTabDragDrop } from "./dragAndDrop/useTabDragDrop";
import { InitialChatPlaceholder } from "./faces/InitialChatPlaceholder";
import { tabElementId } from "./faces/TabItem";
import { TabPlusButton } from "./faces/TabPlusButton";
import { GroupContextMenu } from "./menus/GroupContextMenu";
import { NewTabContextMenu } from "./menus/NewTabContextMenu";
import { pointerRect } from "./menus/pointerRect";
import { TabContextMenu } from "./menus/TabContextMenu";
import { moveFocusAlongTabs } from "./moveFocusAlongTabs";
import { SplitButtons } from "./SplitButtons";
import { StripGroup } from "./StripGroup";
import { StripTab } from "./StripTab";
import styles from "./TabHeader.module.css";
import { TabScrollbar } from "./TabScrollbar";
import { clearTabStatus } from "./tabStatusStore";
import { useNewChats } from "./useNewChats";
import { useNotificationSound } from "./useNotificationSound";
import { useStripRequests } from "./useStripRequests";
import { useStripTabs } from "./useStripTabs";
import { useTabStripScroll } from "./useTabStripScroll";

/**
 * One value for all the menus, so opening one replaces another. The key beside the rectangle tells
 * which menu it is, and the drawing code below tests for it with "in".
 */
type StripMenu = { anchorRect: DOMRect } & ({ tabId: string } | { groupId: string } | { isForNewTab: true });

/** The tabs of one pane: a row above its content, or a rail beside it. */
export function TabHeader({ paneId = ROOT_PANE_ID }: { paneId?: string }) {
  const store = useTabStoreContext();
  const strip = useStripTabs(paneId);
  const { tabs, activeTabId, groups, ungrouped } = strip;
  const isVertical = useEnableTabVerticalLayout();
  const railWidth = useVerticalTabRailWidth(paneId);
  // Several panes can each show a tab, but only the tab in the active pane is drawn as active.
  const hasFocus = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  const isWaitingForInitialChat = useIsWaitingForInitialChat();
  const newChat = useNewChats(paneId);
  const scroll = useTabStripScroll(isVertical);
  // Undefined if the pane has no current tab or it isn't among these tabs; the effect below then
  // just sees no title and no group.
  const active = tabs.find(({ id }) => id === activeTabId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer title, a change of group or less room can hide the active tab
  useEffect(() => {
    if (activeTabId) store.getState().scrollToTab(activeTabId);
  }, [store, activeTabId, active?.title, active?.groupId, scroll.stripSize]);
  // Other tabs can push it away as they open. Where the user is at work in the strip, as on a group, nothing moves.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // Hovering counts as use, and so does visible keyboard focus within the strip. Before the
    // container exists the result is undefined, which counts as not in use.
    const isInUse = scroll.tabsContainerRef.current?.matches(":hover, :has(:focus-visible)");
    if (activeTabId && !isInUse) store.getState().scrollToTab(activeTabId);
  }, [scroll.contentSize]);
  // The actions are read without a subscription, so the strip isn't redrawn for store changes that
  // don't concern it.
  const { moveTab, moveGroup, moveTabToPane, moveGroupToPane, toggleGroupCollapsed } = store.getState();
  const drag = useTabDragDrop({
    tabs,
    groups,
    paneId,
    moveTab,
    moveTabToPane,
    moveGroupToPane,
    // The store's order contains the groups of all panes.
    moveGroupBeside: (groupId, otherId, side) => {
      // The place is looked up at the drop, in the order of that moment. With groups A, B, C, a
      // drop to the left of B gives 1 and to the right of it 2.
      const place = store.getState().tabGroups.findIndex(({ id }) => id === otherId);
      moveGroup(groupId, side === "left" ? place : place + 1);
    },
    onToggleCollapsed: toggleGroupCollapsed,
    tabsContainerRef: scroll.tabsContainerRef,
    axis: isVertical ? "y" : "x",
  });

  // Keeps its identity until the store or the pane changes, as each tab receives it as a prop.
  const selectTab = useCallback(
    (tabId: string) => {
      // Whoever selects a tab has seen its news, so its status mark goes.
      clearTabStatus(tabId);
      // Only chats have chat state. The type is looked up in the store by id, so the callback
      // needn't depend on the list of tabs.
      const isChat = store.getState().tabs.some(({ id, type }) => id === tabId && type === "chat");
      if (isChat) chatStore.getState().updateChatState({ hasError: false }, tabId);
      // Both updates come before the focus call below, which works from the store and would
      // otherwise go by the former selection.
      store.getState().setActiveTabIdForPane(paneId, tabId);
      store.getState().handleSelectTab(tabId);
      // A tab that was in front already isn't drawn anew, so its text wouldn't take the focus back.
      focusActivePane(store);
    },
    [store, paneId],
  );
  // Shared by the tabs, the menus and the strip's requests. Its dialog must be drawn, as it is at
  // the end of the header, or the questions asked before closing would never be seen.
  const closing = useTabClosing();
  useStripRequests(paneId, { closeTab: closing.closeTab, newChat });
  useNotificationSound(activeTabId);
  const [menu, setMenu] = useState<StripMenu | null>(null);
  const closeMenu = () => setMenu(null);
  // Needs no dependencies, because React keeps the state setter the same.
  const openTabMenu = useCallback((event: MouseEvent, tabId: string) => {
    setMenu({ anchorRect: pointerRect(event), tabId });
  }, []);

  // Used for grouped and ungrouped tabs alike; StripGroup calls it with the color of its group,
  // and ungrouped tabs have none.
  const drawTab = (tab: Tab, groupColor?: string) => (
    <StripTab
      key={tab.id}
      tab={tab}
      isShown={tab.id === activeTabId}
      isActive={hasFocus && tab.id === activeTabId}
      dockedFavicon={strip.dockedFavicons.get(tab.id)}
      groupColor={groupColor}
      isDragging={drag.isDragging}
      getTabDragProps={drag.getTabDragProps}
      onSelect={selectTab}
      onClose={closing.closeTab}
      onContextMenu={openTabMenu}
    />
  );
  // Drawn in one place at a time: in the rail's head when vertical, pinned after the row when the
  // tabs overflow, otherwise right behind the last ungrouped tab. The null stands for no group, so
  // a tab dropped on it ends up ungrouped.
  const plusButton = (isLabelled: boolean) => (
    <TabPlusButton
      isLabelled={isLabelled}
      isDragging={drag.isDragging}
      dropZoneProps={drag.getEndDropZoneProps(null)}
      onClick={() => void newChat({ ungrouped: true })}
      onContextMenu={(event) => setMenu({ anchorRect: pointerRect(event), isForNewTab: true })}
    />
  );
  const splitButtons = <SplitButtons paneId={paneId} activeTab={tabs.find(({ id }) => id === activeTabId)} />;
  // Looked up again at each drawing, so the menu shows the group's current state and disappears if
  // the group does.
  const menuGroup = menu && "groupId" in menu && groups.find(({ id }) => id === menu.groupId);
  // The tabs that are really drawn, in their order on screen. It must follow the same rule as
  // StripGroup, or aria-owns would name elements that don't exist. A collapsed group with A, B and
  // C, where B is current, and an ungrouped D give B, D.
  const tabsInView = [
    ...groups.flatMap(({ id, isCollapsed }) =>
      strip.tabsOfGroup(id).filter((tab) => !isCollapsed || tab.id === activeTabId),
    ),
    ...ungrouped,
  ];
  // While the tabs overflow, a plus button among them could be scrolled out of view, so it gets a
  // place outside the scrolling part.
  const isPlusApart = isVertical || scroll.isOverflowing;

  return (
    <header
      className={`chat-header ${styles.strip}`}
      data-companion-target="chat-header"
      data-vertical={isVertical || undefined}
      style={{ "--rail-width": `${railWidth}px` } as CSSProperties}
    >
      {isVertical && (
        <div className={styles.railHead}>
          {plusButton(true)}
          {splitButtons}
        </div>
      )}
      {/* A `tablist` may only contain tabs, and there are buttons between these, so it uses `aria-owns`. */}
      {tabsInView.length > 0 && (
        <div
          role="tablist"
          aria-orientation={isVertical ? "vertical" : "horizontal"}
          aria-owns={tabsInView.map(({ id }) => tabElementId(id)).join(" ")}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: handles the keys of its tabs */}
      <div
        ref={scroll.tabsContainerRef}
        className={`chat-header-tabs ${styles.tabs}`}
        onKeyDown={moveFocusAlongTabs}
        {...drag.containerProps}
      >
        {groups.map((group) => (
          <StripGroup
            key={group.id}
            group={group}
            tabs={strip.tabsOfGroup(group.id)}
            activeTabId={activeTabId}
            isVertical={isVertical}
            drag={drag}
            drawTab={drawTab}
            onNewChat={() => void newChat({ groupId: group.id })}
            onContextMenu={(event) => setMenu({ anchorRect: pointerRect(event), groupId: group.id })}
          />
        ))}
        <div className={styles.ungrouped} data-ungrouped-zone="true" {...drag.getUngroupedDropZoneProps()}>
          {ungrouped.map((tab) => drawTab(tab))}
          {ungrouped.length === 0 && (
            <div
              className={styles.endZone}
              data-end-drop-zone="ungrouped"
              {...drag.getEndDropZoneProps(null)}
            />
          )}
          {isWaitingForInitialChat && <InitialChatPlaceholder />}
          {!isPlusApart && plusButton(tabs.length === 0 && groups.length === 0)}
        </div>
      </div>
      {!isVertical && isPlusApart && (
        <div className={styles.pinnedPlus} data-dragging={drag.isDragging || undefined}>
          {plusButton(false)}
        </div>
      )}
      {!isVertical && splitButtons}
      {!isVertical && scroll.isOverflowing && <TabScrollbar scroll={scroll} />}
      {menu && "tabId" in menu && (
        <TabContextMenu {...menu} strip={strip} onClose={closeMenu} closeTabs={closing.closeTabs} />
      )}
      {menu && "isForNewTab" in menu && (
        <NewTabContextMenu
          anchorRect={menu.anchorRect}
          onClose={closeMenu}
          onNewChat={() => void newChat({ ungrouped: true })}
        />
      )}
      {menuGroup && menu && (
        <GroupContextMenu
          group={menuGroup}
          tabCount={strip.tabsOfGroup(menuGroup.id).length}
          anchorRect={menu.anchorRect}
          onClose={closeMenu}
          closeGroup={closing.closeGroup}
        />
      )}
      {closing.dialog}
    </header>
  );
}
