// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";

const host = createFakeTransport();
let edits: typeof import("./reviewChangesStore") & typeof import("./reviewSessions");
const store = () => edits.useReviewChangesStore.getState();
const asked = () =>
  host.sent.map(([channel]) => channel).filter((channel) => /list|stats/.test(String(channel)));

beforeAll(async () => {
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  edits = { ...(await import("./reviewChangesStore")), ...(await import("./reviewSessions")) };
}, 60_000);
beforeEach(() => {
  host.sent.length = 0;
  const file = { baselineContent: "", baselineExisted: true, currentContent: "", added: 2, removed: 1 };
  host.answer("fcs:list", () => ({
    entries: [
      { ...file, filePath: "/a", completed: false },
      { ...file, filePath: "/b", completed: true },
    ],
    knownPaths: ["/a", "/b", "/c"],
  }));
  host.answer("fcs:stats", () => ({
    rows: 0,
    visible: 0,
    pendingVisible: 0,
    totalAdded: 0,
    totalRemoved: 0,
  }));
});

test("callers share one list, whose totals leave out what is finished", async () => {
  await Promise.all([store().loadForChat("chat"), store().loadForChat("chat")]);
  expect(asked()).toEqual(["fcs:list"]);
  expect(store().statsByChatId.get("chat")).toEqual({
    rows: 3,
    visible: 2,
    pendingVisible: 1,
    totalAdded: 2,
    totalRemoved: 1,
  });
  host.answer("fcs:list", () => {
    throw new Error("gone");
  });
  await store().loadForChat("other");
  expect([store().loadedChatIds.has("other"), store().loadingChatId]).toEqual([true, null]);
});

test("an update brings the totals, and the whole list while someone watches; one under way is followed by another", async () => {
  store().beginFullContentWatch("chat");
  store().beginFullContentWatch("chat");
  store().endFullContentWatch("chat");
  void store().loadForChat("chat");
  host.emit("fcs:updated", { chatId: "chat" });
  await vi.waitFor(() => expect(asked()).toEqual(["fcs:list", "fcs:list"]));
  store().endFullContentWatch("chat");
  store().endFullContentWatch("chat");
  host.emit("fcs:updated", { chatId: "chat" });
  await vi.waitFor(() => expect(asked()).toEqual(["fcs:list", "fcs:list", "fcs:stats"]));
});

test("a file that was written again leaves the review it is in, and begins none", () => {
  host.emit("fcs:captured", { chatId: "new", filePath: "/a", reason: "externalChange" });
  expect(edits.findReviewSession("new")).toBeUndefined();
  const session = edits.getReviewSession("chat");
  session.setDecisions({ "/a": { 0: true } });
  host.emit("fcs:captured", { chatId: "chat", filePath: "/a", reason: "externalChange" });
  expect(session.getSaveFileStates()).toEqual({});
});

test("reviewed files are forgotten by the host, the store and the review", async () => {
  host.answer("fcs:clearCompleted", () => ["/b"]);
  const session = edits.getReviewSession("chat");
  session.setDecisions({ "/a": { 0: true }, "/b": { 0: true } });
  await edits.clearCompletedReviewSnapshots("chat");
  expect(session.getSaveFileStates()).toEqual({ "/a": { 0: true } });
});

test("the files of a closed chat are dropped as soon as no view watches them, and come again when asked for", async () => {
  const { loadForChat, beginFullContentWatch, endFullContentWatch, forgetContents } = store();
  await Promise.all(["closed", "closed.reply", "open"].map(loadForChat));
  const held = () => [...store().byChatId.keys()].filter((id) => /closed|open/.test(id));
  beginFullContentWatch("closed");
  forgetContents("closed");
  expect(held()).toEqual(["closed", "open"]);
  endFullContentWatch("closed");
  expect(held()).toEqual(["open"]);
  expect(store().loadedChatIds.has("closed")).toBe(false);
  await loadForChat("closed");
  expect(held()).toEqual(["open", "closed"]);
});

test("a closed chat leaves neither its own review behind nor that of its last reply", () => {
  for (const id of ["shut", "shut.reply"]) edits.getReviewSession(id);
  edits.disposeReviewSession("shut");
  expect(["shut", "shut.reply"].map(edits.findReviewSession)).toEqual([undefined, undefined]);
});
