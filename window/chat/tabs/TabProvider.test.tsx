// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { usePaneLayoutStore } from "../../core";
import { getChatRegistryStore } from "../registry/chatRegistry";
import { chatStore } from "../store/chatStore";
import { answerChats } from "../testing/fakeChatHost";
import { useTabs } from "./hooks";
import type { SavedTabState } from "./layoutRecord";
import { getCurrentTabStoreActions, getMountedTabStoreActions } from "./publishedActions";
import { TabProvider } from "./TabProvider";
import { acquireTabStore, dropTabStore, MAX_LIVE_TAB_STORES } from "./tabStoreCache";

let transport: FakeTransport;
/**
 * Plays the host's storage of tab layouts, by project path, so tests can read what was saved.
 */
const layouts = new Map<string, SavedTabState>();
/**
 * Lists the hold messages sent to the host in order, "+/q/1" for a hold and "-/q/1" for a release.
 */
const held = () =>
  transport.sent.flatMap(([channel, path, isHeld]) =>
    channel === "window:hold-project" ? `${isHeld ? "+" : "-"}${path}` : [],
  );
/**
 * Moves the fake clock by 500 ms inside `act`, so that due timers, their promises and the
 * resulting renders are done before the next check.
 */
const settle = () => act(() => vi.advanceTimersByTimeAsync(500));

// The tab store cache isn't emptied between tests, and no two of them use the same project path.
beforeEach(() => {
  vi.useFakeTimers();
  layouts.clear();
  transport = createFakeTransport();
  answerChats(transport);
  transport.answer("chat:get-tab-state", (project: string) => layouts.get(project) ?? null);
  transport.answer("chat:save-tab-state", (project: string, state: SavedTabState) =>
    Boolean(layouts.set(project, state)),
  );
  for (const channel of ["get-all-chats", "get-active-chats"]) transport.answer(`chat:${channel}`, () => []);
  transport.answer("chat:get-current-chat-id", () => null);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * An `output` element has the role "status", by which the tests find it. The titles are joined
 * without a separator, hence "Chatleft.tsa.tsb.ts" below.
 */
const Titles = () => <output>{useTabs().map(({ title }) => title)}</output>;
const show = (currentPath: string) => (
  <TabProvider currentPath={currentPath}>
    <Titles />
  </TabProvider>
);

it("keeps the panes of each project apart, also those of a project that works in the background", async () => {
  const { rerender } = render(show("/p/one"));
  await settle();
  expect(screen.getByRole("status").textContent).toBe("Chat");
  // The store is kept in a variable so that the test can go on using it while the other project is
  // shown.
  const one = acquireTabStore("/p/one");
  await act(() => one.getState().handleFileOpened("left.ts"));
  // The split returns the new pane's id. The next file is expected in that pane, while left.ts
  // stays in "root".
  const right = await act(async () => usePaneLayoutStore.getState().splitPane("root", "vertical") as string);
  await act(() => one.getState().handleFileOpened("a.ts"));
  await settle();

  rerender(show("/p/two"));
  await settle();
  // The second project must start with its own single pane, not with the split of the first.
  expect(usePaneLayoutStore.getState().getLeafIds()).toEqual(["root"]);
  const activeChat = chatStore.getState()._activeSessionId;
  // This file is opened in the hidden project. It must land in that project's active pane and be
  // saved there, without changing the window's active chat.
  await act(() => one.getState().handleFileOpened("b.ts"));
  await settle();
  // `toMatchObject` compares array lengths too, so the saved tabs must be just these three files,
  // without the "Chat" tab that is shown again later.
  expect(layouts.get("/p/one")).toMatchObject({
    activePaneId: right,
    paneTree: { type: "split" },
    tabs: [
      { title: "left.ts", paneId: "root" },
      { title: "a.ts", paneId: right },
      { title: "b.ts", paneId: right },
    ],
  });
  expect(chatStore.getState()._activeSessionId).toBe(activeChat);

  rerender(show("/p/one"));
  await settle();
  expect(usePaneLayoutStore.getState().getLeafIds()).toEqual(["root", right]);
  expect(screen.getByRole("status").textContent).toBe("Chatleft.tsa.tsb.ts");
});

it("shows a title that a chat got while another project was shown", async () => {
  const { rerender } = render(show("/p/titled"));
  await settle();
  // The tab's id is also the id of its chat, which is why it can be passed to `renameChat`.
  const [{ id }] = acquireTabStore("/p/titled").getState().tabs;
  rerender(show("/p/elsewhere"));
  await settle();
  // The rename goes through the registry alone while the tab isn't shown, so the title must be
  // picked up on the return to the project.
  await act(() => getChatRegistryStore("/p/titled").getState().renameChat(id, "Tea"));
  rerender(show("/p/titled"));
  await settle();
  expect(screen.getByRole("status").textContent).toBe("Tea");
});

it("publishes the shown project's actions and opens what the host asks for", async () => {
  const { unmount } = render(show("/p/requests"));
  await settle();
  window.dispatchEvent(
    new CustomEvent("chat:start-new", { detail: { title: "From the host", prompt: "Hi", autoSend: false } }),
  );
  await settle();
  expect(screen.getByRole("status").textContent).toContain("From the host");
  // The project's first tab and the requested one.
  expect(getMountedTabStoreActions()?.getState().tabs).toHaveLength(2);

  const activeBefore = getCurrentTabStoreActions()?.getActiveTabId();
  act(() => void window.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowRight", altKey: true })));
  expect(getCurrentTabStoreActions()?.getActiveTabId()).not.toBe(activeBefore);
  unmount();
  // Unmounting withdraws the mounted actions, but the current ones must remain available.
  expect(getMountedTabStoreActions()).toBeNull();
  expect(getCurrentTabStoreActions()).not.toBeNull();
});

it("drops the project used longest ago, but none with a chat at work", async () => {
  render(show("/p/shown"));
  await settle();
  const busy = crypto.randomUUID();
  // The running turn ties "/q/0" to a working chat before its tab store is even acquired.
  chatStore.getState().setSessionProject(busy, "/q/0");
  chatStore.getState().beginTurn(busy);
  // Acquires one store more than the limit, besides the shown project's. "/q/0" is older than
  // "/q/1" but has a chat at work, so "/q/1" must be released in its place.
  for (let number = 0; number <= MAX_LIVE_TAB_STORES; number++) acquireTabStore(`/q/${number}`);
  expect(held()).toContain("-/q/1");
  expect(held()).not.toContain("-/q/0");
  expect(held()).not.toContain("-/p/shown");
  // An explicit drop follows the same rule: it is refused for the busy and the shown project, and
  // works for the idle "/q/5".
  expect([dropTabStore("/q/0"), dropTabStore("/q/5"), dropTabStore("/p/shown")]).toEqual([
    false,
    true,
    false,
  ]);
  // With null the turn ends whatever its token is, and "/q/0" can then be dropped.
  chatStore.getState().endTurn(busy, null);
  expect(dropTabStore("/q/0")).toBe(true);
});
