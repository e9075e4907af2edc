// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { chatStore, type TabStore } from "../../../chat";
import { type WebView, webviewRegistry } from "../../../webViews";
import { discardFile, saveFile, tellUnsaved } from "../../editor/openFiles/openFiles";
import { useCloseTabConfirmStore } from "./closeTabConfirmStore";
import { type ClosingAnswer, type ClosingQuestion, closeGroup, closeTabs } from "./closeTabs";

// Replaces the editor's file functions, so the tests decide whether saving succeeds and no file is
// touched.
vi.mock("../../editor/openFiles/openFiles", () => ({
  saveFile: vi.fn(),
  discardFile: vi.fn(),
  tellUnsaved: vi.fn(),
}));

/**
 * Ids of closed tabs and of closed groups alike, in the order of closing.
 */
const closed: string[] = [];
const asked: ClosingQuestion[] = [];
/**
 * Makes an ask function that gives these answers in turn and "cancel" once they run out. It also
 * empties the record of questions, so each call starts afresh.
 */
const answering = (...answers: ClosingAnswer[]) => {
  asked.length = 0;
  return async (question: ClosingQuestion) => {
    asked.push(question);
    return answers.shift() ?? "cancel";
  };
};

/**
 * All files share one group, and their paths match the entries in the store's unsavedFiles.
 */
const file = (id: string) => ({ id, type: "file", filePath: `/p/${id}`, groupId: "group" });
const tabs = [
  { id: "busy", type: "chat" },
  { id: "idle", type: "chat" },
  file("a"),
  file("b"),
  file("clean"),
];
/**
 * Has only what closeTabs and closeGroup use. The set of unsaved files never changes, so a file
 * counts as unsaved even after it was "saved".
 */
const store = {
  getState: () => ({
    tabs,
    unsavedFiles: new Set(["/p/a", "/p/b"]),
    dockedBrowserTabs: { idle: "page" },
    handleCloseTab: async (id: string) => void closed.push(id),
    handleSelectTab: () => {},
    // Skips the two chats, so the group consists of a, b and clean.
    getTabsInGroup: () => tabs.slice(2),
    closeAllTabsInGroup: async (id: string) => void closed.push(id),
  }),
} as unknown as TabStore;

beforeEach(() => {
  closed.length = 0;
  // The reset also removes an implementation that an earlier test has set; saving succeeds unless
  // a test says otherwise.
  vi.mocked(saveFile).mockReset().mockResolvedValue(true);
  vi.mocked(discardFile).mockReset();
  chatStore.getState().updateChatState({ isGenerating: true }, "busy");
});

test("a chat at work closes only when the user agrees", async () => {
  await closeTabs(store, ["busy", "idle"], answering("cancel"));
  expect([asked, closed]).toEqual([[{ kind: "activeWork", count: 1 }], []]);
  // No answer is prepared, so a question would have cancelled the closing. That the idle chat
  // closes shows that none was asked.
  await closeTabs(store, ["idle"], answering());
  expect([asked, closed]).toEqual([[], ["idle"]]);
});

test("a chat stays open with its docked page if the page asks the user to stay", async () => {
  // Only a result of false keeps a page open. The store docks this page beside the idle chat, so
  // the chat has to stay with it.
  const leave = vi.fn(async () => false);
  webviewRegistry.register("page", { leave } as unknown as WebView);
  await closeTabs(store, ["idle"], answering());
  expect([leave.mock.calls.length, closed]).toEqual([1, []]);
  // The registry outlives the test, and the page would go on holding the idle chat open.
  webviewRegistry.unregister("page");
});

test("unsaved files are asked for, also after a chat's work was given up", async () => {
  // The first answer is for the busy chat, the second for the files. Cancelling the second leaves
  // the chat open too, as nothing is stopped or closed before both are settled.
  await closeTabs(store, ["busy", "a", "b", "clean"], answering("go on", "cancel"));
  expect(asked[1]).toEqual({ kind: "unsavedFiles", paths: ["/p/a", "/p/b"] });
  expect(closed).toEqual([]);
  await closeGroup(store, "group", answering("cancel"));
  expect(closed).not.toContain("group");
  // Here "go on" discards a and b; clean has nothing to discard but closes with its group.
  await closeGroup(store, "group", answering("go on"));
  expect(vi.mocked(discardFile).mock.calls.map(([path]) => path)).toEqual(["/p/a", "/p/b"]);
  expect(closed).toContain("group");
});

test("a file that can't be saved keeps its tab", async () => {
  vi.mocked(saveFile).mockResolvedValue(false);
  await closeTabs(store, ["a"], answering("save"));
  expect(closed).toEqual([]);
  expect(tellUnsaved).toHaveBeenLastCalledWith(["/p/a"]);
  vi.mocked(saveFile).mockResolvedValue(true);
  await closeTabs(store, ["a"], answering("save"));
  expect(closed).toEqual(["a"]);
  // Only b can be saved, so a stays.
  vi.mocked(saveFile).mockImplementation(async (path) => path === "/p/b");
  await closeTabs(store, ["a", "b", "clean"], answering("save"));
  // The first entry is from the closing before. Tabs without unsaved text are put ahead of the
  // saved ones, hence clean before b.
  expect(closed.slice(1)).toEqual(["clean", "b"]);
});

test("questions of agents come one after the other, until the user has had enough", async () => {
  const { confirmClose, resolvePending } = useCloseTabConfirmStore.getState();
  const ask = (tabId: string) => confirmClose({ tabId, tabTitle: tabId });
  // Here a is on screen while b, c and d wait, which fills the queue, so e is refused.
  const decisions = ["a", "b", "c", "d"].map(ask);
  await expect(ask("e")).rejects.toThrow("close-tab confirmation queue is full (cap=3)");
  const token = () => useCloseTabConfirmStore.getState().pending?.token ?? "";
  const first = token();
  resolvePending(first, "keep");
  // The question of a is settled and b is on screen, so this old token changes nothing; otherwise
  // b would get this answer.
  resolvePending(first, "always");
  // Answers b with "always", which closes c and d as well, and f below without a question.
  resolvePending(token(), "always");
  expect(await Promise.all(decisions)).toEqual(["keep", "always", "close", "close"]);
  expect(await ask("f")).toBe("close");
});
