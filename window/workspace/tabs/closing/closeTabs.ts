import { chatPersistence, chatStore, type Tab, type TabStore } from "../../../chat";
import { stopChat } from "../../../composer";
import { isDagChildChat, sessionOf } from "../../../taskgraph";
import { webviewRegistry } from "../../../webViews";
import { discardFile, saveFile } from "../../editor/openFiles/openFiles";
import { focusActivePane } from "../../panes/focusActivePane";

export type ClosingQuestion =
  /** so many chats are at work */
  | { kind: "activeWork"; count: number }
  /** a running plan's own tab is among so many */
  | { kind: "runningPlan"; tabCount: number }
  | { kind: "unsavedFiles"; paths: readonly string[] };
/** "cancel" leaves everything as it is */
export type ClosingAnswer = "save" | "go on" | "cancel";
export type Ask = (question: ClosingQuestion) => Promise<ClosingAnswer>;

/** A plan is stopped as a whole, and its children go on without their tabs. */
function chatsAtWork(tabs: readonly Tab[]): string[] {
  const { generatingSessionIds } = chatStore.getState();
  return tabs
    .filter(({ type, id }) => type === "chat" && generatingSessionIds.includes(id))
    .map(({ id }) => id)
    .filter((id) => !isDagChildChat(id) && !sessionOf(id)?.isExecuting);
}

/** A closed chat is forgotten at once, so its reply has to be stored as stopped before. */
const stopWork = (tabs: readonly Tab[]) =>
  Promise.allSettled(
    chatsAtWork(tabs).map(async (chatId) => {
      await stopChat(chatId);
      await chatPersistence.flushSessionWrites(chatId);
    }),
  );

/** Whether the work of the tabs' chats may end. */
async function mayStopWork(tabs: readonly Tab[], ask: Ask): Promise<boolean> {
  const plans = tabs.filter(({ id }) => sessionOf(id)?.isExecuting).map(({ id }) => id);
  if (plans.length && (await ask({ kind: "runningPlan", tabCount: tabs.length })) === "cancel") return false;
  const count = chatsAtWork(tabs).length;
  return count === 0 || (await ask({ kind: "activeWork", count })) !== "cancel";
}

/** Has the text of these files saved or given up. Answers the tabs that keep some, or null when the user cancels. */
async function settleFiles(tabs: readonly Tab[], ask: Ask): Promise<Tab[] | null> {
  const paths = tabs.flatMap(({ filePath }) => filePath ?? []);
  if (paths.length === 0) return [];
  const answer = await ask({ kind: "unsavedFiles", paths });
  if (answer === "cancel") return null;
  if (answer === "save") {
    const isSaved = await Promise.all(paths.map(saveFile));
    return tabs.filter((_tab, place) => !isSaved[place]);
  }
  await Promise.all(paths.map(discardFile));
  return [];
}

/** The tabs whose pages let go. One that asks its user to stay comes into view, and the next waits for the answer. */
async function leavePages(store: TabStore, tabs: readonly Tab[]): Promise<Tab[]> {
  const left: Tab[] = [];
  for (const tab of tabs) {
    const view = tab.type === "browser" ? webviewRegistry.get(tab.id) : undefined;
    if ((await view?.leave(() => store.getState().handleSelectTab(tab.id))) !== false) left.push(tab);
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

/** Closes the tabs. The user decides about running work and unsaved text first; what can't be saved stays. */
export async function closeTabs(store: TabStore, tabIds: readonly string[], ask: Ask): Promise<void> {
  const { taken, unsaved, others } = divide(store, tabIds);
  if (!(await mayStopWork(taken, ask))) return;
  const kept = await settleFiles(unsaved, ask);
  const { handleCloseTab, handleSelectTab } = store.getState();
  if (kept) {
    await stopWork(taken);
    const closing = [...(await leavePages(store, others)), ...unsaved.filter((tab) => !kept.includes(tab))];
    await Promise.all(closing.map(({ id }) => handleCloseTab(id)));
  }
  const [left] = kept ?? (taken.length === 1 ? taken : []);
  if (left) handleSelectTab(left.id);
  // The focus went with the tab; the user goes on in what shows now.
  if (document.activeElement === document.body) focusActivePane(store);
}

/** Closes a group with all its tabs, of whichever pane. */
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
