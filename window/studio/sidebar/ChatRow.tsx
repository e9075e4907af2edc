/*
 * Draws one chat in the sidebar, with its actions menu, rename field, move panel and delete
 * dialog. The state called doing selects one of the last three, so they exclude each other; the
 * rename field replaces the whole row, while the other two are added to it. Title, pins and status
 * arrive as props, and changes go out through the store's functions, so the row shows a new title
 * or pin only once its props change.
 */
import { memo, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { MAX_PINNED_CHATS } from "../../../contract";
import { useTabStore, useTabStoreContext } from "../../chat";
import { useTranslation } from "../../i18n";
import {
  ChatIcon,
  FolderIcon,
  ForkIcon,
  isCommitEnterKey,
  MoveIntoIcon,
  PencilIcon,
  PinIcon,
  TrashIcon,
} from "../../kit";
import { DeleteChatConfirmModal } from "../../panels";
import { restorePermission } from "../../transcript";
import { MoreMenu } from "../parts/MoreMenu";
import { type RowStatus, SlidingLabel, StudioStatusDot } from "../parts/marks";
import { shownChatTitle } from "../parts/shownChatTitle";
import { deleteChat, forkChatIn, moveChatToProject, renameChat } from "../store/chatChanges";
import { openChatIn } from "../store/projectActions";
import { patchProject } from "../store/projectChanges";
import { useStudioProjects, useStudioProjectsStore } from "../store/studioProjectsStore";
import styles from "./sidebar.module.css";

interface ChatRowProps {
  /** the path of the chat's project */
  path: string;
  /**
   * Also compared with the ids of tabs, to see whether the chat has a tab and whether that one is
   * active.
   */
  id: string;
  title: string;
  /**
   * The ids of all the project's pinned chats, because pinning writes back the whole list.
   */
  pins: string[];
  status: RowStatus | undefined;
  /**
   * Adds the entry for moving the chat into a project, and a chat icon unless the pin takes its
   * place.
   */
  isLoose?: boolean;
}

/**
 * memo compares props by identity, so a new pins array renders the row again even if its ids are
 * the same.
 */
export const ChatRow = memo(function ChatRow({
  path,
  id,
  title,
  pins,
  status,
  isLoose = false,
}: ChatRowProps) {
  const { t } = useTranslation();
  const tabs = useTabStoreContext();
  const isActive = useTabStore(({ activeTabId }) => activeTabId === id);
  const hasTab = useTabStore(({ tabs }) => tabs.some((tab) => tab.id === id));
  useEffect(() => {
    // The chat may have asked a question before the window was loaded.
    if (hasTab) void restorePermission(path, id);
  }, [hasTab, path, id]);
  // The active tab alone isn't enough: while a studio page is shown, no chat is marked as current.
  const isCurrent = useStudioProjectsStore(({ page }) => isActive && page === "none");
  const [doing, setDoing] = useState<"rename" | "move" | "delete">();
  const done = () => setDoing(undefined);
  const opener = useRef<HTMLButtonElement>(null);
  const isPinned = pins.includes(id);
  // Doesn't apply to a chat that is already pinned, which must remain possible to unpin at the
  // limit.
  const isFull = !isPinned && pins.length >= MAX_PINNED_CHATS;

  if (doing === "rename")
    return (
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just chosen to rename the chat
        autoFocus
        className={styles.rename}
        aria-label={t("common:studio.chatMenu.rename")}
        defaultValue={title}
        onFocus={(event) => event.target.select()}
        onBlur={({ target: { value } }) => {
          // Every way out of the field ends here, whether Enter, Escape or a click elsewhere. An
          // unchanged title sends no rename.
          done();
          if (value !== title) void renameChat(path, id, value);
        }}
        onKeyDown={(event) => {
          // Escape puts the old title back and then leaves the field as Enter does, so the blur
          // handler finds nothing to save.
          if (event.key === "Escape") event.currentTarget.value = title;
          else if (!isCommitEnterKey(event)) return;
          event.stopPropagation();
          // Prevents the default, or the key would also press the button that gets the focus.
          event.preventDefault();
          const field = event.currentTarget;
          // The blur ends the renaming, and flushSync makes React draw the row again before the
          // next line. Without it the button wouldn't exist yet and couldn't get the focus.
          flushSync(() => field.blur());
          opener.current?.focus();
        }}
      />
    );

  return (
    <>
      <div className={styles.row} data-current={isCurrent || undefined} data-testid="studio-chat-row">
        <button
          ref={opener}
          type="button"
          className={`${styles.name} ${styles.chat}`}
          title={title}
          aria-current={isCurrent}
          onClick={() => openChatIn(path, id)}
        >
          {isPinned ? <PinIcon size={12} className={styles.pin} /> : isLoose && <ChatIcon size={14} />}
          <SlidingLabel>{shownChatTitle(title)}</SlidingLabel>
          {status && <StudioStatusDot status={status} />}
        </button>
        <span className={styles.actions}>
          <MoreMenu
            items={[
              {
                id: "pin",
                label: t(isPinned ? "common:studio.chatMenu.unpin" : "common:studio.chatMenu.pin"),
                description: isFull
                  ? t("common:studio.chatMenu.pinLimit", { count: MAX_PINNED_CHATS })
                  : undefined,
                icon: <PinIcon />,
                disabled: isFull,
                // With pins a and b, pinning c sends a, b, c, so a new pin goes last. Unpinning a
                // from those sends b, c and keeps the order.
                onSelect: () =>
                  void patchProject(path, {
                    pinnedChats: isPinned ? pins.filter((pin) => pin !== id) : [...pins, id],
                  }),
              },
              isLoose && {
                id: "move",
                label: t("common:studio.sidebar.moveIntoProject"),
                icon: <MoveIntoIcon />,
                // Choosing the entry again while the panel is open closes it.
                onSelect: () => setDoing(doing === "move" ? undefined : "move"),
              },
              {
                id: "rename",
                label: t("common:studio.chatMenu.rename"),
                icon: <PencilIcon />,
                onSelect: () => setDoing("rename"),
              },
              {
                id: "fork",
                label: t("common:studio.chatMenu.fork"),
                icon: <ForkIcon />,
                onSelect: () => void forkChatIn(path, id, title),
              },
              {
                id: "delete",
                label: t("common:studio.chatMenu.delete"),
                icon: <TrashIcon />,
                tone: "danger",
                onSelect: () => setDoing("delete"),
              },
            ]}
          />
        </span>
      </div>
      {doing === "move" && (
        <MovePanel
          onPick={(target) => {
            // Closes the panel at once, without waiting for the move to finish.
            done();
            void moveChatToProject(tabs, id, path, target);
          }}
        />
      )}
      {doing === "delete" && (
        <DeleteChatConfirmModal
          chatId={id}
          chatTitle={shownChatTitle(title)}
          isOpen
          onClose={done}
          onConfirm={() => void deleteChat(tabs, path, id)}
        />
      )}
    </>
  );
});

/**
 * Defined outside the component so that the ref stays the same function. React would call a new
 * one after every render and scroll the panel back into view each time. It gets null when the
 * panel goes away.
 */
const scrollIntoView = (panel: HTMLElement | null) => panel?.scrollIntoView({ block: "nearest" });

function MovePanel({ onPick }: { onPick(path: string): void }) {
  const { t } = useTranslation();
  // Archived projects aren't offered as targets.
  const projects = useStudioProjects().filter(({ archivedAt }) => !archivedAt);
  return (
    <div ref={scrollIntoView} className={styles.move} data-testid="studio-move-panel">
      <p className={styles.hint}>{t("common:studio.sidebar.moveIntoProject")}</p>
      {projects.length === 0 && <p className={styles.hint}>{t("common:studio.sidebar.noProjects")}</p>}
      {projects.map(({ path, name }) => (
        <button type="button" key={path} className={styles.item} onClick={() => onPick(path)}>
          <FolderIcon size={14} />
          <SlidingLabel>{name}</SlidingLabel>
        </button>
      ))}
    </div>
  );
}
