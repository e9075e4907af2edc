/*
 * Shows a line above a pane with the project and the title of its tab, and buttons that fit the
 * tab's type: chats can be forked, other tabs except routines can be closed. Closing saves a
 * document first, then goes back to the chat that was shown before it. Independently of the
 * button, a document is also saved when its tab is left or covered. Routine tabs take their
 * project and title from the routines store.
 */
import { useEffect, useRef, useState } from "react";
import { raise } from "../../bridge";
import {
  getChatStorage,
  getDisplayTabTitle,
  isSameProjectPath,
  type Tab,
  useChatStore,
  useTabStore,
  useTabStoreContext,
} from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { CloseIcon, ForkIcon, IconButton, useWindowEvent } from "../../kit";
import { useRoutinesStore } from "../../routines";
import { saveUnasked, useTabClosing } from "../../workspace";
import { shownChatTitle } from "../parts/shownChatTitle";
import { forkChatIn } from "../store/chatChanges";
import { useAreTabsCovered, useStudioProjects, useStudioProjectsStore } from "../store/studioProjectsStore";
import styles from "./frame.module.css";

/** Replaces a pane's tab strip, and shows to which project the tab belongs. */
export function StudioChatHeader({ tab }: { tab: Tab | undefined }) {
  const path = useCurrentProjectPath();
  const closing = useTabClosing();
  const store = useTabStoreContext();
  const type = tab && (tab.type ?? "chat");
  const latestChat = useRef<string>(null);
  // Remembers the last chat that this header showed, and keeps it while another type of tab is
  // shown. A ref is enough, because nothing drawn depends on it.
  if (type === "chat") latestChat.current = tab?.id ?? null;
  // Has to stay above the early return, because React needs the same hooks in every render.
  useSavingOnLeave(tab);
  if (!tab || type === "apps") return null;
  const close = async () => {
    // Read before the first await: closing the tab can bring up another chat, and the render for
    // it would overwrite the ref.
    const chatBefore = latestChat.current;
    // The user is only asked about text that can't be saved.
    if (tab.filePath) await saveUnasked(tab.filePath);
    await closing.closeTab(tab.id);
    // Read anew from the store, because the tabs have changed since the render that created this
    // function.
    const { tabs, handleSelectTab } = store.getState();
    const isOpen = (tabId: string | null) => tabs.some(({ id }) => id === tabId);
    // If the tab is still there after the attempt to close it, the selection and the page stay as
    // they are.
    if (isOpen(tab.id)) return;
    // The next tab can be a chat that the user hasn't looked at for long.
    if (chatBefore && isOpen(chatBefore)) handleSelectTab(chatBefore);
    useStudioProjectsStore.getState().returnFromDocument();
  };
  return (
    <header className={styles.header} data-testid="studio-chat-header">
      {type === "routines" ? (
        <RoutineCrumb path={path} />
      ) : (
        <>
          {type === "chat" && path && <ForkButton path={path} tab={tab} />}
          <Crumb
            path={path}
            leaf={type === "chat" ? shownChatTitle(tab.title) : getDisplayTabTitle(tab.title, tab.type)}
          />
          {type !== "chat" && <CloseButton tabId={tab.id} onClose={() => void close()} />}
        </>
      )}
      {closing.dialog}
    </header>
  );
}

/** Saves a document when the user leaves it: the studio has no save button, and the agent reads documents from disk. */
function useSavingOnLeave(tab: Tab | undefined): void {
  const areTabsCovered = useAreTabsCovered();
  // Becomes undefined when something covers the tabs, so covering a document counts as leaving it.
  const filePath = areTabsCovered || tab?.type !== "file" ? undefined : tab.filePath;
  // The effect consists of its cleanup alone, which still knows the old path. On a change from
  // `a.md` to `b.md` it saves `a.md`, and on unmounting it saves the document shown last.
  useEffect(
    () => () => {
      // A document without unsaved changes is not written again.
      if (filePath && window.hostAPI.getUnsavedFiles().includes(filePath))
        raise("monaco-save-file", { filePath });
    },
    [filePath],
  );
}

function ForkButton({ path, tab }: { path: string; tab: Tab }) {
  const { t } = useTranslation();
  const [isForking, setForking] = useState(false);
  // Checked whenever the chat store changes, because a chat is saved with its first message.
  const isSaved = useChatStore(() => !getChatStorage(path).isEphemeral(tab.id));
  const fork = async () => {
    // Disables the button until the fork has ended, so that a second click doesn't make a second
    // copy. It is enabled again after a failure too.
    setForking(true);
    await forkChatIn(path, tab.id, tab.title).finally(() => setForking(false));
  };
  return (
    isSaved && (
      <IconButton
        icon={ForkIcon}
        iconSize={14}
        label={t("common:studio.actions.forkChat")}
        data-testid="studio-fork-chat"
        disabled={isForking}
        onClick={fork}
      />
    )
  );
}

function CloseButton({ tabId, onClose }: { tabId: string; onClose(): void }) {
  const { t } = useTranslation();
  const isActive = useTabStore(({ activeTabId }) => activeTabId === tabId);
  const areTabsCovered = useAreTabsCovered();
  // The event reaches the whole window, so each button checks that its own tab is the active one
  // and isn't covered.
  useWindowEvent("close-current-tab", () => isActive && !areTabsCovered && onClose());
  return (
    <IconButton
      icon={CloseIcon}
      label={t("common:studio.projects.close")}
      data-testid="studio-close-viewer"
      onClick={onClose}
    />
  );
}

function RoutineCrumb({ path }: { path: string | null }) {
  const { t } = useTranslation();
  const { view, routines } = useRoutinesStore();
  // The list belongs to no single project, so it has a title but no project before it.
  if (view.kind === "list")
    return <strong data-testid="studio-header-leaf">{t("common:tabs.routines")}</strong>;
  // Finds nothing for a routine that isn't stored yet or is gone. The title is then the fallback,
  // and the project is the window's own.
  const routine = routines.find(({ id }) => id === view.routineId);
  const fallback = t(view.kind === "editor" ? "routines:tab.newRoutine" : "common:tabs.routines");
  return <Crumb path={routine?.target_project ?? path} leaf={routine?.name ?? fallback} />;
}

function Crumb({ path, leaf }: { path: string | null; leaf: string }) {
  const { t } = useTranslation();
  // A known project becomes a button that opens its page. Any other path gets plain text: the word
  // for chats if it is the loose root, else the general word for projects.
  const project = useStudioProjects().find((known) => isSameProjectPath(known.path, path));
  const isLoose = useStudioProjectsStore(({ looseRoot }) => isSameProjectPath(looseRoot, path));
  return (
    <>
      {project ? (
        <button
          type="button"
          className={styles.crumb}
          data-testid="studio-header-project"
          onClick={() => useStudioProjectsStore.getState().openProjectPage(project.path)}
        >
          {project.name}
        </button>
      ) : (
        <strong data-testid="studio-header-project">
          {t(isLoose ? "common:studio.sidebar.chats" : "common:studio.sidebar.projects")}
        </strong>
      )}
      <span aria-hidden="true">›</span>
      <span className={styles.leaf} data-testid="studio-header-leaf">
        {leaf}
      </span>
    </>
  );
}
