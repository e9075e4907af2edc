import {
  chatStore,
  dropTabStore,
  getChatRegistryStore,
  getChatStorage,
  isSameProjectPath,
  peekChatRegistryStore,
  type TabStore,
} from "../../chat";
import { getProjectStoreState, moveChatStorage } from "../../core";
import { i18n } from "../../i18n";
import { shownChatTitle } from "../parts/shownChatTitle";
import { makeForkTitle } from "./forkTitle";
import { newChatIn, openChatIn } from "./projectActions";
import { ioError, tellFailure } from "./projectChanges";
import { useStudioProjectsStore } from "./studioProjectsStore";

const { getState } = useStudioProjectsStore;

const isShown = (tabs: TabStore, path: string) => isSameProjectPath(tabs.getState().currentPath, path);
const succeeds = (call: Promise<unknown>) =>
  call.then(
    () => true,
    () => false,
  );

const tellUnsaved = (title = "") =>
  tellFailure(i18n.t("chat:saving.failed", { name: shownChatTitle(title) }));
const titleOf = (path: string, chatId: string) =>
  getState().chatsByProject[path]?.find(({ id }) => id === chatId)?.title;

/** Also removes the chat from the project's registry, which would otherwise bring the row back. */
function dropChatRow(path: string, chatId: string): void {
  getState().changeChatRows(path, (rows) => rows.filter(({ id }) => id !== chatId));
  peekChatRegistryStore(path)?.getState().forgetChat(chatId);
}

export async function renameChat(path: string, chatId: string, typed: string): Promise<void> {
  const title = typed.trim();
  if (!title) return;
  if (!(await getChatRegistryStore(path).getState().renameChat(chatId, title)))
    return tellUnsaved(titleOf(path, chatId));
  getState().changeChatRows(path, (rows) => rows.map((row) => (row.id === chatId ? { ...row, title } : row)));
}

export async function deleteChat(tabs: TabStore, path: string, chatId: string): Promise<void> {
  const wasActive = tabs.getState().activeTabId === chatId;
  if (!(await getChatRegistryStore(path).getState().deleteChat(chatId)))
    return tellUnsaved(titleOf(path, chatId));
  dropChatRow(path, chatId);
  dropTabStore(path);
  if (wasActive && !tabs.getState().tabs.some(({ type }) => type === "chat")) newChatIn(path);
}

/** Copies the chat under a numbered title and opens the copy. */
export async function forkChatIn(path: string, chatId: string, title: string): Promise<void> {
  const titles = (getState().chatsByProject[path] ?? []).map((row) => row.title);
  const forkTitle = makeForkTitle(title, titles);
  const forkId = await window.hostAPI.chatForkChat(path, chatId, forkTitle).catch(() => null);
  if (!forkId) return tellUnsaved(forkTitle);
  await getState().loadChats(path);
  openChatIn(path, forkId);
}

export async function moveChatToProject(
  tabs: TabStore,
  chatId: string,
  from: string,
  to: string,
): Promise<void> {
  const busy = i18n.t("common:studio.chatMenu.moveBusy");
  if (chatStore.getState().generatingSessionIds.includes(chatId)) return tellFailure(busy);
  // The documents that the chat has made move with it, as they are on disk.
  await window.hostAPI.saveAllUnsavedFiles();
  // The tab is closed before the chat moves, because closing it still writes to the chat's folder.
  const hadTab = isShown(tabs, from) && tabs.getState().tabs.some(({ id }) => id === chatId);
  const wasActive = hadTab && tabs.getState().activeTabId === chatId;
  if (hadTab) {
    await tabs.getState().handleCloseTab(chatId, { skipStackCapture: true });
    // Closing the tab also closes the chat a moment later. Closing the chat once more waits until that has
    // finished.
    await new Promise((resolve) => setTimeout(resolve));
    await succeeds(getChatStorage(from).closeChat(chatId));
  }
  // The move can take long, and the user may go elsewhere meanwhile.
  const whereUserIs = () =>
    [getProjectStoreState()?.currentProjectPath, getState().page, tabs.getState().activeTabId].join();
  const leftAt = whereUserIs();
  const answer = await window.hostAPI.studioMoveChat(chatId, from, to).catch(ioError);
  if (answer.ok) {
    dropChatRow(from, chatId);
    dropTabStore(from);
    dropTabStore(to);
    // Reloads the chat, because its messages now contain the new paths of files that moved with it.
    chatStore.getState().purgeSession(chatId);
    chatStore.getState().setSessionProject(chatId, to);
    moveChatStorage(from, to, chatId);
    await Promise.all([getState().loadChats(to), getState().refresh()]);
  } else if (answer.code !== "BUSY") tellFailure(i18n.t("common:studio.chatMenu.moveFailed"));
  else if (answer.message) tellFailure(i18n.t("common:studio.chatMenu.moveOpen", { name: answer.message }));
  else tellFailure(busy);
  if (wasActive && whereUserIs() === leftAt) openChatIn(answer.ok ? to : from, chatId);
}
