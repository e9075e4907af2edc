/*
 * Offers a new chat or a blank browser page in a menu. The chat is left to the caller, while the
 * page is opened through the tab actions.
 */
import { BLANK_PAGE } from "../../../../contract";
import { useTabActions } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { ChatIcon, GlobeIcon, Menu } from "../../../kit";

interface NewTabContextMenuProps {
  anchorRect: DOMRect;
  /**
   * Reaches the Menu through the spread, together with anchorRect.
   */
  onClose: () => void;
  onNewChat: () => void;
}

/** The kinds of tabs that the plus button can open. */
export function NewTabContextMenu({ onNewChat, ...menu }: NewTabContextMenuProps) {
  const { t } = useTranslation();
  const { handleOpenBrowserTab } = useTabActions();
  const newBrowserTab = t("chat:tabs.newBrowserTab");
  return (
    <Menu
      {...menu}
      ariaLabel={t("chat:tabs.newChat")}
      align="start"
      items={[
        { id: "chat", icon: <ChatIcon size={14} />, label: t("chat:input.placeholder"), onSelect: onNewChat },
        {
          id: "browser",
          icon: <GlobeIcon size={14} />,
          label: newBrowserTab,
          separatorBefore: true,
          // The item's label is also passed on with the blank page's address.
          onSelect: () => void handleOpenBrowserTab(BLANK_PAGE, newBrowserTab),
        },
      ]}
    />
  );
}
