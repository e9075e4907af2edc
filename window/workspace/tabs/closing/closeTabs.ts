import { chatPersistence, chatStore, type Tab, type TabStore } from "../../../chat";
import { stopChat } from "../../../composer";
import { dagActions, isDagChildChat, sessionOf } from "../../../taskgraph";
import { webviewRegistry } from "../../../webViews";
import { discardFile, saveFile, tellUnsaved } from "../../editor/openFiles/openFiles";
import { focusActivePane } from "../../panes/focusActivePane";

export type ClosingQuestion =
  /** this many chats are running */
  | { kind: "activeWork"; count: number }
  /** one of the tabs belongs to a plan that is running or could be resumed */
  | { kind: "runningPlan"; tabCount: number }
  | { kind: "unsavedFiles"; paths: readonly string[] };
/** "cancel" leaves everything as it is */
export type ClosingAnswer = "save" | "go on" | "cancel";
export type Ask = (question: ClosingQuestion) => Promise<ClosingAnswer>;

/**
 * The running chats of the tabs, except those of plans. The user is asked about a plan as a whole, and its
 * agents need no tabs.
 */
function chatsAtWork(tabs: readonly Tab[]): string[] {
  const { generatingSessionIds } = chatStore.getState();
  return tabs
    .filter(({ type, id }) => type === "chat" && generatingSessionIds.includes(id))
    .map(({ id }) => id)
    .filter((id) => !isDagChildChat(id) && !sessionOf(id)?.isExecuting);
}

/** The chats whose plans have begun and not ended. Closing such a chat cancels its plan, also a stopped one. */
const unfinishedPlans = (tabs: readonly Tab[]): string[] =>
  tabs.flatMap(({ id }) => (sessionOf(id)?.isExecuting || sessionOf(id)?.isInterrupted ? id : []));

/** Stops the chats and stores their replies, since a closed chat is removed from memory at once. */
async function stopWork(tabs: readonly Tab[]): Promise<void> {
  for (const chatId of unfinishedPlans(tabs)) dagActions.cancelDAG(chatId);
  await Promise.allSettled(
    chatsAtWork(tabs).map(async (chatId) => {
      await stopChat(chatId);
      await chatPersistence.flushSessionWrites(chatId);
    }),
  );
}

async function mayStopWork(tabs: readonly Tab[], ask: Ask): Promise<boolean> {
  if (
    unfinishedPlans(tabs).length &&
    (await ask({ kind: "runningPlan", tabCount: tabs.length })) === "cancel"
  )
    return false;
  const count = chatsAtWork(tabs).length;
  return count === 0 || (await ask({ kind: "activeWork", count })) !== "cancel";
}

/** Saves or discards files, as the user decides. Returns the tabs that couldn't be saved, or null on "cancel". */
async function settleFiles(tabs: readonly Tab[], ask: Ask): Promise<Tab[] | null> {
  const paths = tabs.flatMap(({ filePath }) => filePath ?? []);
  if (paths.length === 0) return [];
  const answer = await ask({ kind: "unsavedFiles", paths });
  if (answer === "cancel") return null;
  if (answer === "save") {
    const isSaved = await Promise.all(paths.map(saveFile));
    tellUnsaved(paths.filter((_path, place) => !isSaved[place]));
    return tabs.filter((_tab, place) => !isSaved[place]);
  }
  await Promise.all(paths.map(discardFile));
  return [];
}

/**
 * Returns the tabs whose web pages may close; a page that is docked beside a chat closes with the chat. A page that
 * asks the user to stay is shown until they answer.
 */
async function leavePages(store: TabStore, tabs: readonly Tab[]): Promise<Tab[]> {
  const { dockedBrowserTabs, handleSelectTab } = store.getState();
  const mayClose = new Map<string, boolean>();
  const left: Tab[] = [];
  for (const tab of tabs) {
    const pageId = dockedBrowserTabs[tab.id] ?? tab.id;
    if (!mayClose.has(pageId)) {
      const isLeft = await webviewRegistry.get(pageId)?.leave(() => handleSelectTab(tab.id));
      mayClose.set(pageId, isLeft !== false);
    }
    if (mayClose.get(pageId)) left.push(tab);
  }
  return left;
}

function divide(store: TabStore, tabIds: readonly string[]) {
  const { tabs, unsavedFiles } = store.getState();
  const taken = tabs.filter(({ id }) => tabIds.includes(id));
  const isUnsaved = ({ type, filePath }: Tab) =>
    type === "file" && unsavedFiles.has((filePath ?? "").replaceAll("\\", "/"));
  return { taken, unsaved: taken.filter(isUnsaved), others: taken.filter((tab) => !isUnsaved(tab)) };
}

/** Closes tabs. The user first decides about running work and unsaved text. Files that can't be saved stay open. */
export async function closeTabs(store: TabStore, tabIds: readonly string[], ask: Ask): Promise<void> {
  const { taken, unsaved, others } = divide(store, tabIds);
  if (!(await mayStopWork(taken, ask))) return;
  const kept = await settleFiles(unsaved, ask);
  const { handleCloseTab, handleSelectTab } = store.getState();
  if (kept) {
    const closing = [...(await leavePages(store, others)), ...unsaved.filter((tab) => !kept.includes(tab))];
    await stopWork(closing);
    await Promise.all(closing.map(({ id }) => handleCloseTab(id)));
  }
  const [left] = kept ?? (taken.length === 1 ? taken : []);
  if (left) handleSelectTab(left.id);
  // The focus was lost with the closed tab, so it moves to the current one.
  if (document.activeElement === document.body) focusActivePane(store);
}

/** Closes a group with all its tabs, in whichever pane they are. */
export async function closeGroup(store: TabStore, groupId: string, ask: Ask): Promise<void> {
  const { getTabsInGroup, closeAllTabsInGroup } = store.getState();
  const { taken, unsaved } = divide(
    store,
    getTabsInGroup(groupId).map(({ id }) => id),
  );
  if (!(await mayStopWork(taken, ask))) return;
  const kept = await settleFiles(unsaved, ask);
  if (!kept || kept.length > 0) return;
  if ((await leavePages(store, taken)).length < taken.length) return;
  await stopWork(taken);
  await closeAllTabsInGroup(groupId);
}
