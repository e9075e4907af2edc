// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { type ChatMetadata, type ModelPreset, PermissionMode } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { usePaneLayoutStore } from "../../core";
import { type WebView, webviewRegistry } from "../../webViews";
import { hasDraft, writeDraft } from "../input/drafts";
import { EMPTY_DRAFT } from "../input/promptInput";
import { promptInputStore } from "../input/promptInputStore";
import { connectChat } from "../needs";
import { getChatStorage } from "../persistence/chatStorage";
import { chatStore } from "../store/chatStore";
import { answerChats } from "../testing/fakeChatHost";
import type { TabStore } from "./access";
import type { SavedTabState } from "./layoutRecord";
import { liveTabStores, removeChatTabs } from "./liveTabStores";
import { makeTabStore } from "./makeTabStore";
import { getDisplayTabTitle } from "./tabKinds";
import { ensureTabsRestored } from "./tabStoreCache";
import type { Tab, TabGroup } from "./types";

let transport: FakeTransport;
let store: TabStore;
/**
 * The layout that the fake host has stored. It's read at each request, so a test can replace it
 * after `beforeEach`. Null means that the project has no layout yet.
 */
let saved: Partial<SavedTabState> | null;
/**
 * The chats that exist for the fake host. A test takes an id out to make that chat disappear.
 */
let known: string[];

const tabs = () => store.getState();
const ids = () => tabs().tabs.map(({ id }) => id);
/**
 * The layouts that were sent to the host, oldest first. `restored` empties the list of messages,
 * so after it only later saves are counted.
 */
const saves = () =>
  transport.sent.flatMap(([channel, , state]) =>
    channel === "chat:save-tab-state" ? (state as SavedTabState) : [],
  );
/**
 * Only a tab without an explicit type gets a `chatId`, so pages and files don't look like chats.
 * The given fields come last and win over the defaults.
 */
const tab = (id: string, fields: Partial<Tab> = {}): Tab => ({
  id,
  title: id,
  type: "chat",
  createdAt: 1,
  updatedAt: 1,
  isActive: true,
  ...(fields.type ? {} : { chatId: id }),
  ...fields,
});
const group = (id: string, position: number): TabGroup => ({
  id,
  name: id,
  color: "#FF6B6B",
  isCollapsed: false,
  position,
  createdAt: 1,
});
/**
 * Moves the fake clock far enough for delayed saves and focus changes to happen. The async variant
 * also lets promises go on between the timers.
 */
const settle = () => vi.advanceTimersByTimeAsync(1000);

beforeEach(async () => {
  vi.useFakeTimers();
  // The pane layout is shared by the whole module, so a split made by one test would otherwise
  // still be there in the next.
  usePaneLayoutStore.getState().resetPanes();
  transport = createFakeTransport();
  answerChats(transport);
  saved = { tabs: [tab("a"), tab("b"), tab("c")], activeTabId: "b" };
  known = ["a", "b", "c", "d", "closed"];
  transport.answer("chat:get-tab-state", () => saved);
  transport.answer("chat:save-tab-state", () => true);
  // Answers in the order of `known`, not in the order of the request, and leaves out ids that
  // don't exist.
  transport.answer("chat:get-chats-by-ids", (_project: string, wanted: string[]) =>
    known
      .filter((id) => wanted.includes(id))
      .map((id): ChatMetadata => ({ id, title: id, createdAt: 1, updatedAt: 1 })),
  );
  for (const channel of ["get-all-chats", "get-active-chats"]) transport.answer(`chat:${channel}`, () => []);
  transport.answer("chat:get-current-chat-id", () => null);
  transport.answer("chat:close-chat", () => true);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  // Each test gets a project path of its own, so drafts and chats that are kept by project don't
  // reach the next one.
  store = makeTabStore(`/work/${crypto.randomUUID()}`);
});
afterEach(() => vi.useRealTimers());

async function restored() {
  await ensureTabsRestored(store);
  await settle();
  // Empties the array in place, because the transport goes on adding to this same array.
  transport.sent.length = 0;
}

describe("a saved layout", () => {
  it("is read before anything is written, and then written once for many changes", async () => {
    // This tab is added before the layout is read, and its chat isn't in `known`. It must neither
    // cause a save nor be among the restored tabs.
    tabs().addTab(tab("early"));
    await settle();
    expect(saves()).toEqual([]);
    await restored();
    expect(ids()).toEqual(["a", "b", "c"]);
    expect(chatStore.getState()._activeSessionId).toBe("b");
    // There is no wait between the three changes, so they have to end up in one save that holds
    // the last title.
    for (const title of ["x", "y", "z"]) tabs().updateTab("a", { title });
    await settle();
    expect(saves().map((state) => state.tabs[0].title)).toEqual(["z"]);
  });

  it("gets the tab that the user opened while it was read", async () => {
    const restoring = ensureTabsRestored(store);
    // The restore has begun but isn't awaited yet. Unlike the early tab above, this one belongs to
    // a chat that the host knows, and it's expected after the saved tabs.
    tabs().addTab(tab("d"));
    await restoring;
    await settle();
    const [save] = saves().slice(-1);
    expect(save.tabs.map(({ id }) => id)).toEqual(["a", "b", "c", "d"]);
  });

  it("loses the tabs of chats that are gone, and none while the host can't tell", async () => {
    // The chat of the active tab `b` is the one that is missing, so the test also covers which tab
    // becomes active instead.
    known = ["a", "c"];
    await restored();
    expect(ids()).toEqual(["a", "c"]);
    expect(tabs().activeTabId).toBe("a");

    // The first store has been restored already, so the failing lookup needs a new one. An error
    // says nothing about which chats exist, and all three tabs have to stay.
    store = makeTabStore("/work/unsure");
    transport.answer("chat:get-chats-by-ids", () => {
      throw new Error("busy");
    });
    await restored();
    expect(ids()).toEqual(["a", "b", "c"]);
  });

  it("gives a new chat in place of nothing", async () => {
    // A saved layout without tabs is different from no layout at all, which is tested further down
    // with null.
    saved = { tabs: [], activeTabId: null };
    await restored();
    expect(tabs().tabs).toMatchObject([{ id: tabs().activeTabId, type: "chat", title: "Chat" }]);
  });

  it("brings back a shown chat that was too new for a saved tab, if something was written in it", async () => {
    const drafted = crypto.randomUUID();
    // The host knows `d`, the second chat has only a draft, and the third has neither. Only the
    // first two may come back.
    for (const [shown, isBack] of [
      ["d", true],
      [drafted, true],
      ["untouched", false],
    ] as const) {
      const project = `/work/${crypto.randomUUID()}`;
      // The draft has to be there before the restore, which uses it to tell this chat from an
      // untouched one.
      if (shown === drafted) writeDraft(project, shown, { ...EMPTY_DRAFT, text: "half a thought" });
      // The shown chat is named only as its pane's current tab and is missing from `tabs`.
      saved = { tabs: [tab("a")], activeTabId: "a", activeTabIdByPane: { root: shown } };
      store = makeTabStore(project);
      await restored();
      expect(ids()).toEqual(isBack ? ["a", shown] : ["a"]);
      expect(tabs().activeTabId).toBe(isBack ? shown : "a");
      expect(tabs().activeTabIdByPane).toEqual({ root: isBack ? shown : "a" });
    }
  });

  it("isn't overwritten when it couldn't be read", async () => {
    transport.answer("chat:get-tab-state", () => {
      throw new Error("busy");
    });
    // The failed read must leave saving switched off. Otherwise the tab added next would replace
    // the stored layout with a single tab.
    await expect(ensureTabsRestored(store)).rejects.toThrow();
    tabs().addTab(tab("new"));
    await settle();
    expect(saves()).toEqual([]);
    // A later attempt has to read the layout again, so the failure must not be remembered as the
    // result.
    transport.answer("chat:get-tab-state", () => saved);
    await ensureTabsRestored(store);
    expect(ids()).toEqual(["a", "b", "c"]);
  });

  it("gives tabs a place when their group or pane is gone, and docks a chat's newest page", async () => {
    // Both pages name chat `a` as their source, but only one can be docked. The creation times 1
    // and 2 decide, so `new` wins.
    const page = (id: string, createdAt: number) =>
      tab(id, { type: "browser", sourceChatId: "a", createdAt });
    // Each part is broken in its own way: a tab with an unknown group and pane, a group without
    // tabs, and a closed stack with a bare tab, an unknown kind and a null.
    saved = {
      tabs: [tab("a", { groupId: "lost", paneId: "gone" }), page("old", 1), page("new", 2)],
      activeTabId: "a",
      groups: [group("empty", 0)],
      closedTabStack: [tab("closed"), { kind: "odd" }, null] as never,
    };
    await restored();
    // `toEqual` ignores undefined fields, so the lost `groupId` may be absent or undefined.
    expect(tabs().tabs[0]).toEqual({ ...tab("a"), paneId: "root" });
    expect(tabs().tabGroups).toEqual([]);
    expect(tabs().dockedBrowserTabs).toEqual({ a: "new" });
    // The bare tab is wrapped as an entry of kind `tab`. The other two can't be read and are left
    // out.
    expect(tabs().closedTabStack).toEqual([{ kind: "tab", tab: tab("closed") }]);
  });

  it("leaves a page undocked that the user has undocked", async () => {
    // The empty record is what matters here. The test above has no such record, and there the page
    // is docked by itself.
    saved = {
      tabs: [tab("a"), tab("page", { type: "browser", sourceChatId: "a" })],
      activeTabId: "a",
      dockedBrowserTabs: {},
    };
    await restored();
    expect(tabs().dockedBrowserTabs).toEqual({});
  });

  it("holds no chats that exist only in this window", async () => {
    saved = null;
    await restored();
    // The project has no layout, so the restore has made one new chat, which the host doesn't have
    // yet.
    const [first] = ids();
    expect(tabs().tabs[0]).toMatchObject({ title: "Chat", type: "chat" });
    tabs().addTab(tab("file", { type: "file" }));
    await settle();
    // The saved layout leaves the new chat out and so can't name it as active. The window itself
    // still shows it, as the next check tells.
    expect(saves().at(-1)).toMatchObject({ tabs: [{ id: "file" }], activeTabId: "file" });
    expect(tabs().activeTabId).toBe(first);
  });
});

describe("groups", () => {
  beforeEach(restored);

  // The index counts places in the list before the tab is taken out. Moving `a` to 3 in a, b, c
  // puts it behind `c`. For `b`, places 1 and 2 are the two sides of where it already is, so
  // nothing changes.
  it.each([
    ["a", 3, undefined, ["b", "c", "a"]],
    ["c", 0, undefined, ["c", "a", "b"]],
    ["b", 1, undefined, ["a", "b", "c"]],
    ["b", 2, undefined, ["a", "b", "c"]],
  ])("moves %s to place %i", (id, index, groupId, order) => {
    tabs().moveTab(id, index, groupId);
    expect(ids()).toEqual(order);
  });

  it("go with their last tab, and reuse the first free colour", () => {
    const one = tabs().createGroup("One", null, ["a"]);
    const two = tabs().createGroup("Two", null, ["b"]);
    expect(tabs().tabGroups.map(({ color }) => color)).toEqual(["#FF6B6B", "#FFA94D"]);
    // This takes the only tab out of the first group, which must then disappear.
    tabs().moveTab("a", 0, two);
    expect(tabs().tabGroups.map(({ id }) => id)).toEqual([two]);
    // The call returns an id, but a group without an existing tab doesn't stay, so there is still
    // one group.
    expect(tabs().createGroup("Three", null, ["missing"])).not.toBe(one);
    expect(tabs().tabGroups).toHaveLength(1);
  });

  it("fold themselves once, when the second tab joins, unless the user has touched them", () => {
    const folds = (touch: boolean) => {
      const id = tabs().createGroup("Run", null, ["a"], { autoCollapseOnGrowth: true });
      // Toggling twice leaves the group expanded, as it was. Only the fact that the user touched
      // it can then explain why it doesn't fold.
      if (touch) for (let twice = 0; twice < 2; twice++) tabs().toggleGroupCollapsed(id);
      tabs().addTabToGroup("b", id);
      return tabs().tabGroups.find((other) => other.id === id)?.isCollapsed;
    };
    // The second run makes a new group from `a` and moves `b` over from the first, so the two runs
    // don't share a group.
    expect([folds(false), folds(true)]).toEqual([true, false]);
  });
});

describe("the active tab", () => {
  beforeEach(restored);

  it("is saved, whoever brought it to the front", async () => {
    // This sets the pane's current tab and not the active tab directly, which must lead to the
    // same single save.
    tabs().setActiveTabIdForPane("root", "c");
    await settle();
    expect(saves().map(({ activeTabId }) => activeTabId)).toEqual(["c"]);
  });

  it("is saved at once when the page goes", () => {
    tabs().handleSelectTab("a");
    // Nothing is awaited after this event. The save must be sent while the event is handled, since
    // a closing page runs no later timers.
    window.dispatchEvent(new Event("pagehide"));
    expect(saves().at(-1)?.activeTabId).toBe("a");
  });
});

describe("panes", () => {
  beforeEach(restored);
  const split = () => usePaneLayoutStore.getState().splitPane("root", "vertical") as string;

  it("close with their last tab, and hand the focus to the tab on the left", () => {
    const right = split();
    // `c` is alone in the right pane, so removing it has to close the pane and delete its entry
    // too.
    tabs().moveTabToPane("c", right);
    tabs().setActiveTabId("c");
    tabs().removeTab("c");
    expect(usePaneLayoutStore.getState().getLeafIds()).toEqual(["root"]);
    expect(Object.keys(tabs().activeTabIdByPane)).toEqual(["root"]);
    tabs().handleSelectTab("b");
    tabs().removeTab("b");
    // `b` stood to the right of `a`, so the focus goes there. Once `a` is gone as well, no tab is
    // left and the active id is null.
    expect(tabs().activeTabId).toBe("a");
    tabs().removeTab("a");
    expect(tabs().activeTabId).toBeNull();
  });

  it("show the tab on the left when their current one moves to another pane", () => {
    const right = split();
    const shown = () => tabs().activeTabIdByPane.root;
    tabs().handleSelectTab("c");
    tabs().moveTabToPane("c", right);
    // The root pane held a, b, c and showed `c`. The nearest tab to the left is `b`.
    expect(shown()).toBe("b");
    tabs().moveTabToPane("c", "root");
    // The group takes both `b` and the current tab along, so the nearest tab that stays is `a`.
    const group = tabs().createGroup("Run", null, ["b", "c"]);
    tabs().moveGroupToPane(group, right);
    expect(shown()).toBe("a");
  });

  it("agree with the active tab, whoever changes which of them", () => {
    // Gives the active pane, that pane's current tab and the active tab. The last two must be
    // equal after each step.
    const shown = () => {
      const { activePaneId } = usePaneLayoutStore.getState();
      return [activePaneId, tabs().activeTabIdByPane[activePaneId], tabs().activeTabId];
    };
    const right = split();
    tabs().moveTabToPane("b", right);
    expect(shown()).toEqual([right, "b", "b"]);
    tabs().setActiveTabId("a");
    expect(shown()).toEqual(["root", "a", "a"]);
    // This goes past the tab store, so the active tab is out of date until `reconcilePanes` takes
    // it from the pane.
    usePaneLayoutStore.getState().setActivePane(right);
    tabs().reconcilePanes();
    expect(shown()).toEqual([right, "b", "b"]);
    // The right pane is active, but the parent `a` is in the root pane. The new tab follows its
    // parent and takes the focus there.
    tabs().promoteToTab({ sessionId: "d", name: "d", parentSessionId: "a" });
    expect(shown()).toEqual(["root", "d", "d"]);
    tabs().moveTabToPane("d", right);
    expect(shown()).toEqual([right, "d", "d"]);
    tabs().moveTabToPane("c", right);
    expect(shown()).toEqual([right, "c", "c"]);
    // The right pane holds exactly these three tabs. With the last one it closes, and the focus
    // returns to `a` in the root pane.
    for (const id of ["c", "d", "b"]) tabs().removeTab(id);
    expect(shown()).toEqual(["root", "a", "a"]);
  });

  it("never show a page without its chat, however the two were parted", () => {
    const right = split();
    tabs().addTab(tab("page", { type: "browser", paneId: "root" }));
    tabs().dockBrowserTab("b", "page");
    const placeOf = (id: string) => tabs().tabs.find((one) => one.id === id)?.paneId;
    tabs().moveTabToPane("c", right);
    tabs().handleSelectTab("c");
    // The active pane is the right one, because `c` was selected there. Without the option, `b`
    // would stay in the root pane and only be activated.
    tabs().handleSelectTab("b", { moveToActivePane: true });
    expect([placeOf("b"), placeOf("page")]).toEqual([right, right]);

    tabs().undockBrowserTab("b");
    tabs().moveTabToPane("page", "root");
    // The page is in the root pane and its chat in the right one. Docking moves the page to the
    // chat, and the pane goes on showing the chat.
    tabs().dockBrowserTab("b", "page");
    expect([placeOf("page"), tabs().activeTabIdByPane[right]]).toEqual([right, "b"]);
    // A docked page is shown beside its chat, so selecting it must make the chat the active tab.
    tabs().handleSelectTab("page");
    expect(tabs().activeTabId).toBe("b");

    // Place 9 is beyond the end of the list. This and the next move must not break the link
    // between the chat and its page.
    tabs().moveTab("b", 9);
    tabs().moveTabToPane("b", "root");
    tabs().removeTab("b");
    expect(tabs().dockedBrowserTabs).toEqual({});
  });

  it("give their tabs to the neighbour, and a moved chat takes its page along", () => {
    const right = split();
    tabs().addTab(tab("page", { type: "browser" }));
    tabs().dockBrowserTab("a", "page");
    tabs().moveTabToPane("a", right);
    expect(
      tabs()
        .getTabsForPane(right)
        .map(({ id }) => id),
    ).toEqual(["a", "page"]);
    tabs().closePaneAndRehomeTabs(right);
    // The four tabs are a, b, c and the page. Then `reconcilePanes` returns false, because closing
    // the pane has left nothing to bring into line.
    expect(tabs().getTabsForPane("root")).toHaveLength(4);
    expect(tabs().reconcilePanes()).toBe(false);
  });
});

describe("closed tabs", () => {
  beforeEach(restored);
  const close = async (id: string) => {
    await tabs().handleCloseTab(id);
    // Closing goes on after the call returns, so the timers are run before a test looks at the
    // result.
    await settle();
  };

  it("come back one for each call, however soon the next one is made", async () => {
    await close("a");
    await close("c");
    const { reopenLastClosedTab } = tabs();
    // The three calls start together, but only two tabs were closed. Each must take an entry of
    // its own, and the third finds none. `c` was closed last and returns first, hence the order b,
    // c, a.
    expect(await Promise.all([1, 2, 3].map(reopenLastClosedTab))).toEqual([true, true, false]);
    expect(ids()).toEqual(["b", "c", "a"]);
  });

  it("come back as tabs of the same project, with the title that their chat has by then", async () => {
    await close("a");
    // The title changes after the tab was closed, so the stored copy of the tab is out of date.
    transport.answer("chat:get-chats-by-ids", () => [
      { id: "a", title: "Renamed", createdAt: 1, updatedAt: 2 },
    ]);
    await tabs().reopenLastClosedTab();
    expect(tabs().tabs.at(-1)).toMatchObject({ id: "a", title: "Renamed" });
    // Closing the tab has removed the chat from the window, so its project has to be recorded
    // again.
    expect(chatStore.getState()._projectBySession.get("a")).toBe(tabs().currentPath);
  });

  it("come back newest first, without those whose chat is gone", async () => {
    await close("a");
    await close("c");
    // The newest entry is `c`, whose chat is gone. The call must go on to `a` and take both
    // entries off the stack, so the next call returns false.
    known = ["a", "b"];
    expect(await tabs().reopenLastClosedTab()).toBe(true);
    expect(ids()).toEqual(["b", "a"]);
    expect(tabs().activeTabId).toBe("a");
    expect(tabs().closedTabStack).toEqual([]);
    expect(await tabs().reopenLastClosedTab()).toBe(false);
  });

  it("bring their group back, and what stood in the composer of a chat that was never sent", async () => {
    // The chat stays out of groups at first, so that the group made next is the only one.
    const chatId = (await tabs().handleAddChat({ title: "Draft", ungrouped: true })) as string;
    const groupId = tabs().createGroup("Mine", "#123456", [chatId]);
    const input = promptInputStore.getState();
    input.writeText(chatId, "half a thought", tabs().currentPath ?? "");
    const chosen = {
      mainModelPreset: { provider_id: "p", model_id: "own" } as ModelPreset,
      selectedPaths: ["mine.ts"],
      permissionMode: PermissionMode.ReadOnly,
    };
    chatStore.getState().updateChatState(chosen, chatId);
    await close(chatId);
    // The chat was the group's only tab, so the group went with it. It can only come back from the
    // closed entry.
    expect(tabs().tabGroups).toEqual([]);
    await tabs().reopenLastClosedTab();
    expect(tabs().tabGroups).toMatchObject([{ id: groupId, name: "Mine", color: "#123456" }]);
    expect(tabs().tabs.at(-1)).toMatchObject({ title: "Draft", groupId });
    expect(await hasDraft(tabs().currentPath ?? "", chatId)).toBe(true);
    // The earlier choices may arrive after the tab is back, so the timers run before they're
    // compared.
    await settle();
    expect(chatStore.getState().getChatStateBySession(chatId)).toMatchObject(chosen);
  });

  it("leave the chat of a running task graph alone", async () => {
    // Makes `a` count as the chat of a running task graph while both tabs are closed. It's set
    // back below, because the connection outlives this test.
    connectChat.some({ isDagChildChat: (id) => id === "a" });
    // The chat needs a state in the window before it's closed. Otherwise the check for null
    // couldn't show that closing left it alone.
    chatStore.getState().ensureSessionInitialized("a");
    await close("a");
    await close("b");
    connectChat.some({ isDagChildChat: () => false });
    expect(chatStore.getState().getChatStateBySession("a")).not.toBeNull();
    // `b` is closed in the same way and shows that the message is sent for ordinary chats.
    expect(transport.sent.filter(([channel]) => channel === "chat:close-chat").map(([, , id]) => id)).toEqual(
      ["b"],
    );
  });
});

describe("a new chat", () => {
  beforeEach(restored);

  it("joins the tab it comes from and has its first prompt sent", async () => {
    const sent = vi.fn(async (_message: object) => {});
    connectChat.some({ handleUserMessage: sent, readPrompt: async (_chatId, userText) => ({ userText }) });
    tabs().updateTab("b", { title: "Fix issue 42 crash" });
    // The mode 0 is falsy, so it would get lost if a step tested it for truth and not for null or
    // undefined.
    const chatId = await tabs().handleAddChat({ prompt: "Go on", sourceChatId: "b", permissionMode: 0 });
    // The source had no group. The new one is named after the issue number in the title of `b`.
    expect(tabs().tabGroups).toMatchObject([{ name: "Issue #42" }]);
    expect(
      tabs()
        .getTabsInGroup(tabs().tabGroups[0].id)
        .map(({ id }) => id),
    ).toEqual(["b", chatId]);
    expect(tabs().activeTabId).toBe(chatId);
    // The user's text stays as it was, while the text for the model begins with the note about the
    // parent. The `s` flag lets the pattern run across line breaks.
    expect(sent.mock.calls[0][0]).toMatchObject({
      sessionId: chatId,
      userText: "Go on",
      llmTextOverride: expect.stringMatching(/parent chat b\..*\n\nGo on$/s),
      permissionMode: 0,
    });
  });

  it("leaves its first prompt with the one who gave it until the host has the chat", async () => {
    connectChat.some({
      handleUserMessage: async () => {},
      readPrompt: async (_chatId, userText) => ({ userText }),
    });
    const onPromptKept = vi.fn();
    await tabs().handleAddChat({ prompt: "Go on", onPromptKept });
    // The host doesn't create chats in this first round, so the new chat isn't stored and the
    // caller must keep the prompt.
    expect(onPromptKept).not.toHaveBeenCalled();
    // From here on the host confirms the new chat by returning its id, and the callback must run
    // once.
    transport.answer("chat:create-chat", (_project: string, _title: string, id: string) => id);
    await tabs().handleAddChat({ prompt: "Go on", onPromptKept });
    expect(onPromptKept).toHaveBeenCalledOnce();
  });

  it("takes no focus from other work, and keeps a prompt that isn't to be sent in its composer", async () => {
    const chatId = (await tabs().handleAddChat({
      prompt: "Later",
      autoSend: false,
      sourceChatId: "a",
    })) as string;
    // The new chat comes from `a` while the user is in `b`, so it opens without becoming active.
    expect(tabs().activeTabId).toBe("b");
    expect(promptInputStore.getState().getInput(chatId).text).toBe("Later");
    // Nothing was sent, so the chat still exists only in this window.
    expect(getChatStorage(tabs().currentPath as string).isEphemeral(chatId)).toBe(true);
  });
});

describe("what a chat opens", () => {
  beforeEach(restored);

  it("opens each file once, beside the chat and in the group that the user has put it into", async () => {
    await tabs().handleFileOpened("src\\a.ts", "b");
    // Both spellings of the path mean the same file, so the second call must find the first tab
    // and not add another.
    await tabs().handleFileOpened("src/a.ts", "b", { lineNumber: 4 });
    expect(ids()).toEqual(["a", "b", "file-src-a-ts", "c"]);
    expect(tabs().tabGroups).toEqual([]);
    const group = tabs().createGroup("Mine", null, ["b"]);
    await tabs().handleFileOpened("b.ts", "b");
    expect(
      tabs()
        .getTabsInGroup(group)
        .map(({ id }) => id),
    ).toEqual(["b", "file-b-ts"]);
    // This path would lead to the same tab id as `src/a.ts`, but it's another file. The six ids
    // are the three chats and the three files.
    await tabs().handleFileOpened("src-a.ts", "b");
    expect(new Set(ids()).size).toBe(6);
  });

  it("takes nobody out of a sentence", async () => {
    // The keys below are pressed at time 0. Otherwise later tests would begin while the user still seems to type.
    vi.setSystemTime(0);
    const type = () => document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true }));
    type();
    const opened = tabs().handleFileOpened("a.ts", "b");
    // At 300 ms the user still counts as typing, so the focus stays. It moves to the file during
    // the wait that follows.
    await vi.advanceTimersByTimeAsync(300);
    expect(tabs().activeTabId).toBe("b");
    await settle();
    await opened;
    expect(tabs().activeTabId).toBe("file-a-ts");
    type();
    const made = vi.fn();
    // The promise isn't awaited, so that the test can look at the time between making the chat and
    // showing its tab.
    void tabs().handleAddChat({ sourceChatId: "file-a-ts", onTabCreated: made });
    await vi.advanceTimersByTimeAsync(300);
    // The new chat begins at once. Only its tab waits until the user stops typing.
    expect(made).toHaveBeenCalled();
    expect(tabs().activeTabId).toBe("file-a-ts");
    await settle();
    expect(tabs().activeTabId).toBe(made.mock.calls[0][0]);
  });

  it("opens a chat where the user can see it, though they closed its pane while it was made", async () => {
    const right = usePaneLayoutStore.getState().splitPane("root", "vertical") as string;
    tabs().moveTabToPane("b", right);
    tabs().handleSelectTab("b");
    const opened = tabs().handleAddChat({ sourceChatId: "b", paneId: right });
    // `b` is the only tab of the right pane, so that pane closes while the new chat is still on
    // its way to it.
    tabs().removeTab("b");
    await settle();
    expect(
      tabs()
        .getTabsForPane("root")
        .map(({ id }) => id),
    ).toContain(await opened);
  });

  it("shows a file again only where the user is, unless they asked for it", async () => {
    await tabs().handleFileOpened("a.ts", "b");
    const right = usePaneLayoutStore.getState().splitPane("root", "vertical") as string;
    tabs().moveTabToPane("c", right);
    // The file was opened beside `b`, so it's third in a, b, file, c.
    const [, , file] = ids();
    // The file belongs to chat `b`. It's shown if the user is in `b`, but not from `a` in the same
    // pane or `c` in another. A click on a link counts as asking for it and works from `c` too.
    for (const [at, options, shown] of [
      ["c", {}, "c"],
      ["a", {}, "a"],
      ["b", {}, file],
      ["c", { fromInlineFileLink: true }, file],
    ] as const) {
      tabs().handleSelectTab(at);
      await tabs().handleFileOpened("a.ts", "b", options);
      expect(tabs().activeTabId).toBe(shown);
    }
  });

  it("sends its pages to the tab beside it as long as that lives", async () => {
    const page = (await tabs().handleOpenBrowserTab("https://a.test/x", null, "b")) as string;
    // A registered web view is what makes the page count as alive. Only its presence matters, so
    // an empty object is enough.
    webviewRegistry.register(page, {} as WebView);
    // The living page is sent to the new address, so there is no new tab and no id to return.
    expect(await tabs().handleOpenBrowserTab("https://b.test", "B", "b")).toBeUndefined();
    expect(tabs().tabs.find(({ id }) => id === page)).toMatchObject({
      url: "https://b.test",
      title: "B",
      navToken: 2,
    });
    expect(tabs().activeTabId).toBe("b");
    webviewRegistry.unregister(page);
    // Without its web view, the old page can't be reused. A new tab takes its place and its dock.
    const next = (await tabs().handleOpenBrowserTab("https://c.test", null, "b")) as string;
    expect(ids()).not.toContain(page);
    expect(tabs().dockedBrowserTabs).toEqual({ b: next });
    // The user has moved this page to a tab of its own.
    webviewRegistry.register(next, {} as WebView);
    tabs().undockBrowserTab("b");
    await tabs().handleOpenBrowserTab("https://d.test", null, "b");
    // The page is alive but no longer docked, so the fourth address must not replace what it
    // shows.
    expect(tabs().tabs.find(({ id }) => id === next)?.url).toBe("https://c.test");
    webviewRegistry.unregister(next);
  });
});

it("stays where the user went while the host still looked up the chats of a saved layout", async () => {
  // Holds the host's answer back until the test calls this function, so that the user can act
  // while the lookup is still open.
  let answer = () => {};
  const isAsked = new Promise<void>((resolve) => {
    answer = resolve;
  });
  transport.answer("chat:get-chats-by-ids", async (_project: string, wanted: string[]) => {
    await isAsked;
    return wanted.filter((id) => id !== "a").map((id) => ({ id, title: id, createdAt: 1, updatedAt: 1 }));
  });
  // The page belongs to `a`, the one chat that the host will not find.
  saved?.tabs?.push(tab("page", { type: "browser", sourceChatId: "a" }));
  const restoring = ensureTabsRestored(store);
  await settle();
  // The saved tabs are shown before the host has answered, including the one of the missing chat.
  expect([ids(), tabs().activeTabId]).toEqual([["a", "b", "c", "page"], "b"]);
  tabs().handleSelectTab("c");
  answer();
  await restoring;
  // The late answer takes out `a`, but the active tab must be the one chosen meanwhile and not the
  // saved `b`.
  expect([ids(), tabs().activeTabId]).toEqual([["b", "c", "page"], "c"]);
  // The chat that the browser tab belonged to no longer exists.
  expect(tabs().dockedBrowserTabs).toEqual({});
});

it("keeps a tab active that was opened while a project without a layout was loading", async () => {
  saved = null;
  transport.answer("chat:get-active-chats", () => [{ id: "a", title: "a", createdAt: 1, updatedAt: 1 }]);
  const restored = ensureTabsRestored(store);
  // Lets the restore take a first step before the tab is opened, so that the two overlap.
  await Promise.resolve();
  const opened = tabs().openSingletonTab("routines");
  await restored;
  // The chat that the host reports as active comes first, and the tab opened meanwhile stays
  // behind it.
  expect(ids()).toEqual(["a", opened]);
  expect(tabs().activeTabId).toBe(opened);
});

// A singleton's title comes from its type alone. For a review, only the text up to the first colon
// is replaced, so `API: v2` keeps its own colon. A file's title stays as stored, even with a colon
// in it.
it.each([
  ["Gestion de versions", "sourceControl", "Source Control"],
  ["Revue : API: v2", "review", "Review: API: v2"],
  ["notes: old.md", "file", "notes: old.md"],
] as const)("a tab stored as %s shows the name of the language of today", (stored, type, shown) => {
  expect(getDisplayTabTitle(stored, type)).toBe(shown);
});

it("closes a deleted chat with its review", async () => {
  await restored();
  // `makeTabStore` doesn't put the store into this map, and `removeChatTabs` works on the stores
  // in it. The entry is removed afterwards, so that later tests don't find it.
  liveTabStores.set("code:/deleting", store);
  onTestFinished(() => void liveTabStores.delete("code:/deleting"));
  await tabs().handleOpenReviewTab("b", "b");
  removeChatTabs("b");
  // The tabs were a, b, the review of `b`, and c. One call must remove both the chat and its
  // review.
  expect(tabs().tabs.map(({ id }) => id)).toEqual(["a", "c"]);
});
