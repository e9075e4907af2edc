/*
 * Shows one chat of the history as a row with its title, a status mark, a date and a menu that
 * opens from a button or a right click. Status, front tab and running tasks come from hooks and
 * stores, while changes to the chat go out through the actions. The row itself remembers only
 * where the menu is anchored and whether the title is being edited. During editing, a text field
 * takes the place of title and date and reports back once.
 */
import { useEffect, useRef, useState } from "react";
import { type ChatRecord, getDisplayTabTitle, useTabStore } from "../../chat";
import { formatDate, formatDateTime, useTranslation } from "../../i18n";
import { IconButton, isCommitEnterKey, Menu, type MenuItem, MoreIcon, useFieldFocus } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import { useChatStatus } from "../../workspace";
import styles from "./ChatHistory.module.css";

export interface ChatActions {
  select(chat: ChatRecord): void;
  rename(chat: ChatRecord, title: string): void;
  /** closes the chat's tab */
  archive(chat: ChatRecord): void;
  askToDelete(chat: ChatRecord): void;
}

interface ChatHistoryItemProps {
  chat: ChatRecord;
  /** the chat has a tab */
  isActive: boolean;
  actions: ChatActions;
}

/**
 * Chats updated today show the time, older ones the day and month. The tooltip has the full date
 * and time.
 */
const TIME = { hour: "numeric", minute: "2-digit" } as const;
const DAY = { day: "numeric", month: "short" } as const;
/**
 * Compares calendar days in local time, not a span of 24 hours. At 0:05, a chat updated at 23:55
 * is no longer from today.
 */
const isToday = (at: number) => new Date(at).toDateString() === new Date().toDateString();

export function ChatHistoryItem({ chat, isActive, actions }: ChatHistoryItemProps) {
  const { t } = useTranslation();
  // Background commands go on after their chat's tab was closed, and nothing else shows them then.
  const isRunning = useTaskRegistryStore(
    ({ _tasksById }) =>
      !isActive &&
      [..._tasksById.values()].some((task) => task.sessionId === chat.id && task.status === "running"),
  );
  // The chat's own status comes first. A running task counts as "generating" only if there is no
  // such status and the chat has no tab, since isRunning is false otherwise.
  const status = useChatStatus()(chat.id) ?? (isRunning ? "generating" : undefined);
  // Differs from isActive, which is true for each chat with a tab. This one is true only for the
  // tab in front.
  const isShown = useTabStore(({ activeTabId }) => activeTabId === chat.id);
  // Also tells whether the menu is open: undefined means closed. A right click stores a rectangle
  // without size at the pointer, the button stores its own bounds, and the menu is aligned by the
  // width.
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  const [isRenaming, setRenaming] = useState(false);
  // Only for display. The rename field starts with chat.title, which is also what the edited title
  // is compared with.
  const title = getDisplayTabTitle(chat.title, "chat");
  // Archiving closes the chat's tab, so it's offered only while there is one.
  const items: MenuItem[] = [
    { id: "rename", label: t("common:buttons.rename"), onSelect: () => setRenaming(true) },
    ...(isActive
      ? [{ id: "archive", label: t("common:buttons.archive"), onSelect: () => actions.archive(chat) }]
      : []),
    {
      id: "delete",
      label: t("common:buttons.delete"),
      tone: "danger",
      onSelect: () => actions.askToDelete(chat),
    },
  ];
  // Gets an empty string after Escape or for a blank title. Neither that nor an unchanged title
  // calls rename, but the field closes in each case.
  const endRenaming = (edited: string) => {
    setRenaming(false);
    if (edited && edited !== chat.title) actions.rename(chat, edited);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the row's button opens the same menu
    <div
      className={styles.row}
      data-active={isActive || undefined}
      data-shown={isShown || undefined}
      onContextMenu={(event) => {
        // Keeps the browser's own context menu from opening over this one.
        event.preventDefault();
        setAnchorRect(new DOMRect(event.clientX, event.clientY));
      }}
    >
      {isRenaming ? (
        <TitleField title={chat.title} onEnd={endRenaming} />
      ) : (
        <>
          <button type="button" className={styles.title} title={title} onClick={() => actions.select(chat)}>
            {status && (
              <span
                className={styles.status}
                data-status={status}
                role="img"
                aria-label={t(`chat:history.status.${status}`)}
                title={t(`chat:history.status.${status}`)}
              />
            )}
            {title}
          </button>
          <time className={styles.date} title={formatDateTime(chat.updatedAt)}>
            {formatDate(chat.updatedAt, isToday(chat.updatedAt) ? TIME : DAY)}
          </time>
        </>
      )}
      <IconButton
        icon={MoreIcon}
        iconSize={14}
        label={t("chat:history.chatOptions")}
        className={styles.options}
        tooltip={{ direction: "left" }}
        aria-haspopup="menu"
        aria-expanded={Boolean(anchorRect)}
        onClick={({ currentTarget }) => setAnchorRect(currentTarget.getBoundingClientRect())}
      />
      {anchorRect && (
        <Menu
          items={items}
          ariaLabel={t("chat:history.chatOptions")}
          anchorRect={anchorRect}
          // At the pointer, the rectangle has no width.
          align={anchorRect.width ? "end" : "start"}
          onClose={() => setAnchorRect(undefined)}
        />
      )}
    </div>
  );
}

/** Calls `onEnd` only once, because the blur after Escape must not save. An empty title changes nothing. */
function TitleField({ title, onEnd }: { title: string; onEnd(edited: string): void }) {
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  // A ref changes at once. State would still have its old value if the blur came before the next
  // render.
  const hasEnded = useRef(false);
  useFieldFocus(field);
  // Selects the whole title, so that typing replaces it.
  useEffect(() => field.current?.select(), []);
  // Trimming turns a title of spaces into an empty one, which the row treats as no change.
  const end = (edited: string) => {
    if (!hasEnded.current) onEnd(edited.trim());
    hasEnded.current = true;
  };
  return (
    <input
      ref={field}
      className={styles.field}
      defaultValue={title}
      aria-label={t("chat:history.renameChat")}
      onBlur={({ target }) => end(target.value)}
      onKeyDown={(event) => {
        // Other keys go on to the field as usual. Leaving the field saves just like Enter, so only
        // Escape discards the text.
        if (!isCommitEnterKey(event) && event.key !== "Escape") return;
        event.preventDefault();
        end(event.key === "Escape" ? "" : event.currentTarget.value);
      }}
    />
  );
}
