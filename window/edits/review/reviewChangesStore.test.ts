// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";

/**
 * Checks how the store loads, shares, refreshes and drops reviews, by counting the requests that
 * reach a fake host and by emitting the host's events. The store registers its event handlers
 * while its module loads, so the bridge has to be on `window` before the import. One instance
 * serves all tests: requests and answers are reset before each, but reviews stay, and a test that
 * needs an unknown chat uses a new id.
 */
const host = createFakeTransport();
let edits: typeof import("./reviewChangesStore");
/**
 * Leaves out requests for reverts and watching, so a test sees just whether the list or the totals
 * were fetched.
 */
const asked = () =>
  host.sent.map(([channel]) => channel).filter((channel) => /list|stats/.test(String(channel)));

beforeAll(async () => {
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // With an import at the top, the store would find no host and, because of its optional chaining,
  // register no handlers without any error.
  edits = await import("./reviewChangesStore");
}, 60_000);
beforeEach(() => {
  host.sent.length = 0;
  const file = {
    baselineContent: "",
    baselineExisted: true,
    currentContent: "",
    version: "1",
    added: 2,
    removed: 1,
  };
  host.answer("fcs:list", () => ({
    entries: [
      { ...file, filePath: "/a", snapshotId: "a", decisions: { 0: true }, completed: false },
      { ...file, filePath: "/b", snapshotId: "b", decisions: {}, completed: true },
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
  for (const channel of ["fcs:start-watch", "fcs:stop-watch"]) host.answer(channel, () => {});
  host.answer("fcs:reverts", () => []);
});

test("callers share one list, whose totals leave out what is finished", async () => {
  await Promise.all([edits.loadReview("chat"), edits.loadReview("chat")]);
  expect(asked()).toEqual(["fcs:list"]);
  // `/b` is finished, so it counts as visible but adds no lines: 2 added and 1 removed come from
  // `/a` alone. `rows` counts the three known paths.
  expect(edits.reviewOf("chat").stats).toEqual({
    rows: 3,
    visible: 2,
    pendingVisible: 1,
    totalAdded: 2,
    totalRemoved: 1,
  });
  host.answer("fcs:list", () => {
    throw new Error("gone");
  });
  await edits.loadReview("other");
  // A failed load also ends as loaded, with the entries left as they were.
  expect(edits.reviewOf("other").isLoaded).toBe(true);
});

test("files stand in the order of the file tree", async () => {
  // Folders come before files at each level, and numbers in names compare by value, so 2 precedes
  // 10.
  const inOrder = [
    "/p/Essays/Old/Zoe.txt",
    "/p/Essays/Amira.txt",
    "/p/Essays/Noah 2.txt",
    "/p/Essays/Noah 10.txt",
    "/p/a.txt",
  ];
  const entries = [3, 0, 4, 2, 1].map((place) => ({ filePath: inOrder[place], snapshotId: `${place}` }));
  host.answer("fcs:list", () => ({ entries, knownPaths: inOrder }));
  await edits.loadReview("ordered");
  expect(edits.reviewOf("ordered").entries.map(({ filePath }) => filePath)).toEqual(inOrder);
});

test("an update brings the totals, and the whole list while someone watches; one under way is followed by another", async () => {
  const ends = [edits.watchReview("chat"), edits.watchReview("chat")];
  // One of two watchers is left, so the next update still fetches the list.
  ends[0]();
  // The first list is still running and may be older than this update, so `reload` waits for it
  // and then asks again.
  host.emit("fcs:updated", { chatId: "chat" });
  await vi.waitFor(() => expect(asked()).toEqual(["fcs:list", "fcs:list"]));
  ends[1]();
  host.emit("fcs:updated", { chatId: "chat" });
  await vi.waitFor(() => expect(asked()).toEqual(["fcs:list", "fcs:list", "fcs:stats"]));
});

test("a file that was written again is open again in the review it is in, and begins none", async () => {
  host.emit("fcs:captured", { chatId: "new", filePath: "/a", reason: "externalChange" });
  expect(edits.useReviewChangesStore.getState().reviews.has("new")).toBe(false);
  await edits.loadReview("chat");
  expect(edits.reviewOf("chat").entries[0].decisions).toEqual({ 0: true });
  // The handler changes the entry at once, without asking the host, so the next line needs no
  // wait.
  host.emit("fcs:captured", { chatId: "chat", filePath: "/a", reason: "externalChange" });
  expect(edits.reviewOf("chat").entries[0].decisions).toEqual({});
});

test("what was decided on files that the host has forgotten is forgotten too", async () => {
  const decided = ["a", "gone"].map((snapshotId) => ({
    snapshotId,
    at: 1,
    before: {},
    decisions: { 0: true },
    completed: false,
  }));
  edits.changeReview("chat", { decided, selectedPath: "/gone", folded: new Set(["/a", "/gone"]) });
  host.answer("fcs:clearCompleted", () => ["/gone"]);
  // The forgetting comes from the list loaded afterwards, which has no snapshot `gone`; the paths
  // that the host returns here aren't used.
  await edits.clearCompletedReviewSnapshots("chat");
  expect(edits.reviewOf("chat")).toMatchObject({
    decided: [{ snapshotId: "a" }],
    selectedPath: null,
    folded: new Set(["/a"]),
  });
});

test("a closed chat's review and that of its last reply go as soon as no view watches them, and come again when asked for", async () => {
  await Promise.all(["closed", "closed.reply", "open"].map(edits.loadReview));
  // Reviews from earlier tests are still in the store and are filtered out.
  const held = () =>
    [...edits.useReviewChangesStore.getState().reviews.keys()].filter((id) => /closed|open/.test(id));
  const end = edits.watchReview("closed");
  // `closed` is watched and only marked, while the review of its last reply has no watcher and
  // goes at once.
  edits.forgetReview("closed");
  expect(held()).toEqual(["closed", "open"]);
  // Waits for the load that `watchReview` began. If it ended after the drop, it would put the
  // review back.
  await edits.loadReview("closed");
  end();
  expect(held()).toEqual(["open"]);
  await edits.loadReview("closed");
  expect(held()).toEqual(["open", "closed"]);
});
