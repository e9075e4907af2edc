/*
 * Draws the project's chats as collapsible groups and loose rows, open chats above earlier ones.
 * The grouping is passed in ready-made, and the rows get the caller's `actions` unchanged, so this
 * component holds no more than the collapsed state of the groups. Open and earlier chats go
 * through the same two helpers, `groups` and `rows`, told apart by `isActive`.
 */
import { type CSSProperties, useState } from "react";
import type { ChatRecord } from "../../chat";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import styles from "./ChatHistory.module.css";
import { type ChatActions, ChatHistoryItem } from "./ChatHistoryItem";
import type { ChatGroup, GroupedChats } from "./groupChats";

interface ChatHistoryListProps {
  active: GroupedChats;
  history: GroupedChats;
  actions: ChatActions;
}

export function ChatHistoryList({ active, history, actions }: ChatHistoryListProps) {
  const { t } = useTranslation();
  // A missing key counts as expanded, so a group that appears later starts open.
  const [collapsed, setCollapsed] = useState<Record<string, boolean>>({});

  const rows = (chats: ChatRecord[], isActive: boolean) =>
    chats.map((chat) => <ChatHistoryItem key={chat.id} chat={chat} isActive={isActive} actions={actions} />);
  // Collapsing unmounts the member rows, so state held inside them is lost. The count in the
  // header stays visible.
  const groups = (listed: ChatGroup[], isActive: boolean) =>
    listed.map(({ key, name, color, chats }) => (
      <div key={key} style={{ "--group": color } as CSSProperties}>
        <button
          type="button"
          className={styles.groupHeader}
          aria-expanded={!collapsed[key]}
          onClick={() => setCollapsed({ ...collapsed, [key]: !collapsed[key] })}
        >
          <ChevronDownIcon size={12} />
          <span className={styles.dot} />
          <span className={styles.title}>{name}</span>
          {chats.length}
        </button>
        {!collapsed[key] && (
          <div className={styles.members} data-active={isActive || undefined}>
            {rows(chats, isActive)}
          </div>
        )}
      </div>
    ));

  // The first heading only separates loose open chats from groups above them: with no groups and
  // three loose chats it is left out. The history heading needs just one earlier chat.
  return (
    <>
      {groups(active.groups, true)}
      {active.groups.length > 0 && active.ungrouped.length > 0 && (
        <h3 className={styles.section}>{t("chat:history.ungroupedSection")}</h3>
      )}
      {rows(active.ungrouped, true)}
      {history.groups.length + history.ungrouped.length > 0 && (
        <h3 className={styles.section}>{t("chat:history.historySection")}</h3>
      )}
      {groups(history.groups, false)}
      {rows(history.ungrouped, false)}
    </>
  );
}
