/*
 * Draws the tab row and, below it, the content of the active tab. Tabs and the active id come from
 * the chat module, and each click goes back there through the tab actions, so nothing is kept
 * here. Settings are opened by a window event, which spares this component a link to the code that
 * shows them.
 */
import { useActiveTabId, useTabActions, useTabs } from "../../chat";
import { ChatSessionContainer } from "../../transcript";
import { CloseIcon, IconButton, PlusIcon, SettingsIcon } from "../../workspace/kit";
import { PlainFile } from "./PlainFile";
import styles from "./plain.module.css";

/** Stands for the panes until they are built: a row of tabs over one chat. */
export function PlainPane() {
  const tabs = useTabs();
  const activeTabId = useActiveTabId();
  const { handleAddChat, handleSelectTab, handleCloseTab } = useTabActions();
  // Undefined if no tab has the active id; then only the tab row is drawn.
  const active = tabs.find(({ id }) => id === activeTabId);
  return (
    <div className={styles.pane}>
      <header className={styles.tabs}>
        {tabs.map(({ id, title }) => (
          <span key={id} className={styles.tab} data-active={id === activeTabId || undefined}>
            <button type="button" className={styles.tabTitle} onClick={() => handleSelectTab(id)}>
              {title}
            </button>
            <IconButton
              icon={CloseIcon}
              iconSize={12}
              label="Close"
              onClick={() => void handleCloseTab(id)}
            />
          </span>
        ))}
        <IconButton
          icon={PlusIcon}
          label="New chat"
          onClick={() => void handleAddChat({ background: false })}
        />
        <IconButton
          icon={SettingsIcon}
          label="Settings"
          onClick={() => window.dispatchEvent(new CustomEvent("open-settings"))}
        />
      </header>
      {active?.filePath && <PlainFile path={active.filePath} />}
      {active?.type === "chat" && <ChatSessionContainer chatId={active.chatId ?? active.id} />}
    </div>
  );
}
