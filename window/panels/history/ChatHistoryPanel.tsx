/*
 * Shows the project's chats with search, paging, renaming, archiving and deletion. The ids of the
 * open chat tabs split the registry's chats into active and earlier ones; a long enough query
 * replaces the earlier ones with results from storage. Both lists are grouped and handed to
 * `ChatHistoryList` with one `actions` object. Those actions run through `attempt`, which logs
 * failures, and renaming and deletion also through `change`, which repeats the search. Deletion
 * first passes through a confirmation held in `toDelete`.
 */
import { useState } from "react";
import { raise } from "../../bridge";
import {
  type ChatRecord,
  forgetChatGroup,
  getDisplayTabTitle,
  readGroupMemory,
  useChatRegistry,
  useChatRegistryActions,
  useTabActions,
  useTabGroups,
  useTabs,
} from "../../chat";
import { LogCategory, logger, useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, IconButton, PanelHeader, PlusIcon, SearchBox, WarningDialog } from "../../kit";
import { useMainModelPresetOrDefault } from "../../models";
import { useNotificationQueueStore } from "../../notices";
import { dagActions, sessionOf } from "../../taskgraph";
import { useTabClosing } from "../../workspace";
import styles from "./ChatHistory.module.css";
import type { ChatActions } from "./ChatHistoryItem";
import { ChatHistoryList } from "./ChatHistoryList";
import { DeleteChatConfirmModal } from "./DeleteChatConfirmModal";
import { groupActiveChats, groupHistoryChats } from "./groupChats";
import { PagingSentinel } from "./PagingSentinel";
import { useChatSearch } from "./useChatSearch";

/** All chats of the project: first those with a tab, then the earlier ones. */
export function ChatHistoryPanel() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath() ?? "";
  const tabs = useTabs();
  const tabGroups = useTabGroups();
  const { handleAddChat, handleSelectTab } = useTabActions();
  const { closeTab, dialog } = useTabClosing();
  const { mainModelPreset } = useMainModelPresetOrDefault();
  const registry = useChatRegistryActions(projectPath);
  // Tabs of other types are left out. A chat's tab has the chat's own id, so this set can be
  // compared with chat ids directly.
  const openIds = new Set(tabs.filter(({ type }) => type === "chat").map(({ id }) => id));
  const active = useChatRegistry(({ listActive }) => listActive(openIds), projectPath);
  const inactive = useChatRegistry(({ listInactive }) => listInactive(openIds), projectPath);
  const pagination = useChatRegistry((chats) => chats.pagination, projectPath);
  const [query, setQuery] = useState("");
  // Counts successful renames and deletions. Search results are a copy read from storage, so a
  // higher count makes `useChatSearch` read them again.
  const [changes, setChanges] = useState(0);
  // The project is kept with the chat, so the question disappears when the user switches to
  // another project instead of applying there.
  const [toDelete, setToDelete] = useState<{ chat: ChatRecord; projectPath: string }>();
  const [cannotOpen, setCannotOpen] = useState(false);
  // Undefined while the query is too short; the lists then come straight from the registry, and
  // paging is available.
  const search = useChatSearch(projectPath, query, changes);

  // Open chats are filtered here by title, ignoring case and outer spaces, so they react at once
  // without waiting for the storage search.
  const shownActive = search
    ? active.filter(({ title }) => title.toLowerCase().includes(query.trim().toLowerCase()))
    : active;
  // The search also finds chats that are open. They are dropped here because `shownActive` already
  // lists them.
  const earlier = search ? search.chats.filter(({ id }) => !openIds.has(id)) : inactive;
  // The empty remark waits for whichever source is in use, so it doesn't flash while a search or a
  // page is still loading.
  const isEmpty = shownActive.length + earlier.length === 0 && !(search ?? pagination).isLoading;

  // Starts the work without waiting for it. A rejection ends here in the log, so event handlers
  // can ignore the promise.
  const attempt = (what: string, work: Promise<unknown>) =>
    void work.catch((error) => logger.error(LogCategory.CHAT, `ChatHistory: Failed to ${what}: {}`, error));
  // A result of `false` shows the user an error with the title from before the change. A rejection
  // skips both branches and reaches `attempt`, which just logs it.
  async function change({ title }: ChatRecord, work: Promise<boolean>): Promise<boolean> {
    const isDone = await work;
    if (isDone) setChanges((count) => count + 1);
    else
      useNotificationQueueStore
        .getState()
        .showTransientError(t("chat:saving.failed", { name: getDisplayTabTitle(title, "chat") }));
    return isDone;
  }

  // An open chat gets its existing tab, moved to the active pane; an earlier one is reopened. If
  // reopening reports `false`, the warning is shown and the event isn't raised.
  async function select(chatId: string): Promise<void> {
    if (openIds.has(chatId)) handleSelectTab(chatId, { moveToActivePane: true });
    else if (!(await registry.reopenChat(chatId))) return setCannotOpen(true);
    raise("vantre-chat-selected", { chatId });
  }
  async function remove(chat: ChatRecord): Promise<void> {
    // Read before the deletion, so that the answer doesn't depend on what deleting does to the
    // plan's session.
    const hasStoppedPlan = sessionOf(chat.id)?.isInterrupted;
    if (!(await change(chat, registry.deleteChat(chat.id)))) return;
    // Reached only after a successful deletion. A chat that couldn't be deleted keeps its
    // remembered group and its plan.
    forgetChatGroup(projectPath, chat.id);
    // Takes back what the plan has left half done. A running plan is cancelled when the chat's tab closes.
    if (hasStoppedPlan) dagActions.cancelDAG(chat.id);
  }
  // Archiving closes the tab, after which the chat's id is no longer in `openIds` and it moves to
  // the earlier chats. Asking to delete changes nothing yet; `remove` runs once the user confirms.
  const actions: ChatActions = {
    select: ({ id }) => attempt("select/reopen chat", select(id)),
    rename: (chat, title) => attempt("rename chat", change(chat, registry.renameChat(chat.id, title))),
    archive: ({ id }) => closeTab(id),
    askToDelete: (chat) => setToDelete({ chat, projectPath }),
  };

  return (
    <section className={styles.panel} aria-label={t("chat:history.title")}>
      <PanelHeader>
        <h2>{t("chat:history.title")}</h2>
        <IconButton
          icon={PlusIcon}
          label={t("chat:history.newChat")}
          onClick={() => attempt("create new chat", handleAddChat({ mainModelPreset, background: false }))}
        />
      </PanelHeader>
      <SearchBox
        className={styles.search}
        label={t("chat:history.searchAriaLabel")}
        placeholder={t("chat:history.searchPlaceholder")}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div className={styles.list}>
        {isEmpty && <p className={styles.remark}>{t("chat:history.emptyState")}</p>}
        <ChatHistoryList
          active={groupActiveChats(shownActive, tabs, tabGroups)}
          history={groupHistoryChats(earlier, readGroupMemory(projectPath))}
          actions={actions}
        />
        {!search && pagination.hasMore && (
          <PagingSentinel key={projectPath} {...pagination} onLoadMore={registry.loadNextPage} />
        )}
      </div>
      <DeleteChatConfirmModal
        chatId={toDelete?.chat.id}
        chatTitle={toDelete?.chat.title}
        isOpen={toDelete?.projectPath === projectPath}
        onClose={() => setToDelete(undefined)}
        onConfirm={() => toDelete && attempt("delete chat", remove(toDelete.chat))}
      />
      {dialog}
      {cannotOpen && (
        <WarningDialog
          title={t("chat:history.title")}
          onCancel={() => setCannotOpen(false)}
          actions={
            <Button autoFocus onClick={() => setCannotOpen(false)}>
              {t("common:buttons.ok")}
            </Button>
          }
        >
          <p className={styles.paragraphs}>{t("chat:errors.chatCannotBeOpened")}</p>
        </WarningDialog>
      )}
    </section>
  );
}
