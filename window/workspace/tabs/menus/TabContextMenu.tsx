/*
 * Builds the context menu of one tab from the strip's tabs and groups. Closing goes through the
 * caller's closeTabs, while grouping and docking act on the tab store directly. The entries for
 * docking, for leaving a group and for joining another one appear only when they apply to this
 * tab.
 */
import {
  GROUP_NAME_PLACEHOLDER,
  getDisplayGroupName,
  orderTabIdsByGroups,
  triggerGroupNameGeneration,
  useDockedBrowserTabs,
  useTabStoreContext,
} from "../../../chat";
import { useTranslation } from "../../../i18n";
import { Menu, type MenuItem } from "../../../kit";
import { dockBesideChat, dockTargetOf } from "../docking";
import type { StripTabs } from "../useStripTabs";
import { GroupDot } from "./GroupDot";

interface TabContextMenuProps {
  tabId: string;
  strip: StripTabs;
  anchorRect: DOMRect;
  onClose: () => void;
  closeTabs: (tabIds: readonly string[]) => void;
}

export function TabContextMenu({ tabId, strip, anchorRect, onClose, closeTabs }: TabContextMenuProps) {
  const { t } = useTranslation();
  const store = useTabStoreContext();
  const { createGroup, addTabToGroup, removeTabFromGroup } = store.getState();
  const { tabs, groups } = strip;
  // A web page that is docked beside a chat is part of the chat's tab.
  const ownPageId = useDockedBrowserTabs()[tabId];
  // The order by groups decides what lies left and right of the tab.
  const all = orderTabIdsByGroups(tabs, groups);
  // With the order A, P, B, C and the page P docked beside A, closing to the right of A gives B
  // and C. Closing the others spares P too, but closing all uses the full list and includes it.
  const order = all.filter((id) => id !== ownPageId);
  const place = order.indexOf(tabId);
  const tab = tabs.find(({ id }) => id === tabId);
  const ownGroup = groups.find(({ id }) => id === tab?.groupId);
  const dockTarget = tab && dockTargetOf(tab, tabs);

  // An item without tabs to close is disabled rather than hidden, such as closing to the left on
  // the first tab.
  const closing = (id: string, label: string, tabIds: readonly string[]): MenuItem => ({
    id,
    label,
    disabled: tabIds.length === 0,
    onSelect: () => closeTabs(tabIds),
  });
  const addToNewGroup = () => {
    // The group starts with a placeholder name and this tab as its only member. Its id is then
    // needed to generate a name from the tab's title, if it has one.
    const groupId = createGroup(GROUP_NAME_PLACEHOLDER, null, [tabId]);
    triggerGroupNameGeneration(groupId, tab?.title ? [tab.title] : [], store.getState);
  };

  // If the tab has no group, ownGroup is undefined and the filter keeps all groups.
  const otherGroups = groups
    .filter((group) => group !== ownGroup)
    .map(
      (group): MenuItem => ({
        id: group.id,
        label: getDisplayGroupName(group.name),
        icon: <GroupDot color={group.color} />,
        onSelect: () => addTabToGroup(tabId, group.id),
      }),
    );

  return (
    <Menu
      startsAtFirst
      ariaLabel={tab?.title ?? ""}
      anchorRect={anchorRect}
      align="start"
      onClose={onClose}
      items={[
        closing("close", t("chat:activeWorkModal.closeTab"), [tabId]),
        closing("right", t("chat:tabs.contextMenu.closeRight"), order.slice(place + 1)),
        closing(
          "others",
          t("chat:tabs.contextMenu.closeOthers"),
          order.filter((id) => id !== tabId),
        ),
        closing("left", t("chat:tabs.contextMenu.closeLeft"), order.slice(0, place)),
        ...(dockTarget
          ? [
              {
                id: "dock",
                label: t("chat:tabs.contextMenu.dockTo", { chatTitle: dockTarget.chatTitle }),
                separatorBefore: true,
                // Reads the state at the moment of the click, not the one from the last render.
                onSelect: () => dockBesideChat(store.getState(), dockTarget.chatTabId, tabId),
              },
            ]
          : []),
        { ...closing("all", t("chat:tabs.contextMenu.closeAllTabs"), all), separatorBefore: true },
        {
          id: "new-group",
          label: t("chat:tabs.contextMenu.addToNewGroup"),
          separatorBefore: true,
          onSelect: addToNewGroup,
        },
        ...(ownGroup
          ? [
              {
                id: "no-group",
                label: t("chat:tabs.contextMenu.removeFromGroup"),
                onSelect: () => removeTabFromGroup(tabId),
              },
            ]
          : []),
        ...(otherGroups.length > 0
          ? [
              {
                id: "group",
                label: t("chat:tabs.contextMenu.addToGroup"),
                separatorBefore: true,
                submenu: otherGroups,
              },
            ]
          : []),
      ]}
    />
  );
}
