// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { registerSelectionPersistence, useFileBrowserStore, useTokenCountStore } from "..";
import { initialFileBrowserData } from "./fileBrowserState";

/**
 * The name is what follows the last slash, so "/p/a.txt" gives "a.txt". Fields in `more` come last
 * and override the defaults.
 */
const file = (path: string, more: Partial<FileTreeNode> = {}): FileTreeNode => ({
  path,
  name: path.slice(path.lastIndexOf("/") + 1),
  is_directory: false,
  children: [],
  ...more,
});
const folder = (path: string, children: FileTreeNode[] = [], more: Partial<FileTreeNode> = {}) =>
  file(path, { is_directory: true, children, ...more });

const store = () => useFileBrowserStore.getState();
let transport: FakeTransport;
/**
 * Counts the messages in the current transport. Each test gets a new one, so counts start at zero.
 */
const callsOf = (channel: string) => transport.sent.filter(([name]) => name === channel).length;

// The store is shared by the whole module, so its data is reset before each test. Timers are faked
// first, so delays pass only when a test advances the clock.
beforeEach(() => {
  vi.useFakeTimers();
  transport = createFakeTransport();
  transport.answer("set-project-dir", () => {});
  transport.answer("read-directory", (path: string) => [file(`${path}/a.txt`)]);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  useFileBrowserStore.setState(initialFileBrowserData());
});
afterEach(() => vi.useRealTimers());

it("opens a project once for loads that come together, and shows the tree at once", async () => {
  await Promise.all([store().fetchDirectoryTree("/p"), store().fetchDirectoryTree("/p")]);
  expect([callsOf("set-project-dir"), callsOf("read-directory")]).toEqual([1, 1]);
  // The clock hasn't been advanced, so this passes only if a changed tree is sorted without the
  // usual delay.
  expect(store()).toMatchObject({ isLoading: false, sortedDirectoryTree: [{ path: "/p/a.txt" }] });
  expect(transport.sent.at(-1)).toEqual(["force-refresh-tree", { path: "/p" }]);
});

// Opening "/slow" takes 500 ms, so "/p" is opened and loaded while it still waits. The late answer
// must not replace the tree of the project that was requested last.
it("shows no project's files under another's name", async () => {
  transport.answer("set-project-dir", async (path: string) => {
    if (path === "/slow") await new Promise((resolve) => setTimeout(resolve, 500));
  });
  const slow = store().fetchDirectoryTree("/slow");
  await store().fetchDirectoryTree("/p");
  await vi.advanceTimersByTimeAsync(500);
  await slow;
  expect(store().directoryTree.map(({ path }) => path)).toEqual(["/p/a.txt"]);
  const next = store().fetchDirectoryTree("/slow");
  // The files of "/p" have to disappear as soon as another project is requested, before the host
  // answers.
  expect(store()).toMatchObject({ directoryTree: [], isLoading: true });
  await vi.advanceTimersByTimeAsync(500);
  await next;
});

// The number is how far the clock is advanced. A busy host rejects at once with the error code in
// its message, so 0 is enough; a silent host leads to the timeout code after 90 seconds. Below,
// the same number selects the expected code.
it.each([
  ["a busy host", () => Promise.reject(new Error("[VANTRE_PROJECT_OPEN:PROJECT_OPEN_BUSY] opening /x")), 0],
  ["a host that never answers", () => new Promise(() => {}), 90_000],
])("doesn't retry with %s", async (_case, answer, wait) => {
  transport.answer("set-project-dir", answer);
  const load = store().fetchDirectoryTree("/p");
  await vi.advanceTimersByTimeAsync(wait);
  await load;
  expect(callsOf("set-project-dir")).toBe(1);
  expect(store().loadErrorCode).toBe(wait ? "PROJECT_OPEN_TIMEOUT" : "PROJECT_OPEN_BUSY");
  expect(store().directoryTree).toEqual([]);
});

// The first read fails and the second succeeds. Two calls of "set-project-dir" show that the retry
// opens the project again instead of only repeating the read.
it("retries any other failure once, a second later", async () => {
  let reads = 0;
  transport.answer("read-directory", () => {
    if (++reads === 1) throw new Error("EIO");
    return [file("/p/b.txt")];
  });
  const load = store().fetchDirectoryTree("/p");
  await vi.advanceTimersByTimeAsync(1000);
  await load;
  expect(store().directoryTree).toMatchObject([{ name: "b.txt" }]);
  expect(callsOf("set-project-dir")).toBe(2);
});

// The input contains a folder that is its own child, a file listed three times, a null entry and a
// chain of 150 nested folders around a file.
it("keeps each entry of a tree once and cuts what lies too deep", () => {
  const shared = file("/p/x");
  const cyclic = folder("/p/loop");
  cyclic.children.push(cyclic, shared);
  let deep = file("/p/deep");
  for (let level = 0; level < 150; level++) deep = folder(`/p/${level}`, [deep]);
  store().setDirectoryTree([shared, cyclic, null as never, shared, deep]);
  const [first, loop, deepest, ...rest] = store().directoryTree;
  // The loop folder ends up empty: one child is the folder itself, and the other was already kept
  // at the top level. The null and the second top-level copy are dropped as well, so nothing
  // remains after the deep chain.
  expect([first?.path, loop?.children, rest]).toEqual(["/p/x", [], []]);
  let levels = 0;
  for (let node = deepest; node; node = node.children[0] as FileTreeNode) levels++;
  // The walk counts the top-level folder too, so 101 levels means that depths 0 to 100 are kept.
  expect(levels).toBe(101);
});

it("closes the row for a new entry when its folder has gone", () => {
  store().setDirectoryTree([folder("/p/src")]);
  store().startCreate("/p/src", "file");
  // An empty tree in between must not close the row. It closes only when a tree with other entries
  // lacks its folder.
  store().setDirectoryTree([]);
  store().setDirectoryTree([folder("/p/src")]);
  expect(store().pendingCreate).toEqual({ parentPath: "/p/src", type: "file" });
  store().setDirectoryTree([folder("/p/lib")]);
  expect(store().pendingCreate).toBeNull();
});

it("reads an ignored folder whenever it is opened, with the open folders in it", async () => {
  const inside = { "/p/dist": [folder("/p/dist/sub")], "/p/dist/sub": [file("/p/dist/sub/a")] };
  transport.answer("read-directory", (path: keyof typeof inside) => inside[path]);
  transport.answer("renameNode", () => true);
  // Advancing by 0 ms lets pending reads finish. The result contains a path only if the entry is
  // marked as ignored, which the host's answers here don't say, so the mark has to come from the
  // folder above.
  const shown = async () => {
    await vi.advanceTimersByTimeAsync(0);
    const [sub] = store().directoryTree[0].children;
    return sub?.children.map(({ path, isIgnored }) => isIgnored && path);
  };
  store().setDirectoryTree([folder("/p/dist", [], { isIgnored: true })]);
  // Starting a new entry opens the closed folder, which is what causes the first read.
  store().startCreate("/p/dist", "file");
  expect(await shown()).toEqual([]);
  store().toggleFolder("/p/dist/sub");
  expect(await shown()).toEqual(["/p/dist/sub/a"]);
  inside["/p/dist/sub"] = [file("/p/dist/sub/b")];
  // Closing and opening the outer folder must also read the inner one again, since that is still
  // among the open folders. That is why the new file "b" appears.
  store().toggleFolder("/p/dist");
  store().toggleFolder("/p/dist");
  expect(await shown()).toEqual(["/p/dist/sub/b"]);
  inside["/p/dist/sub"] = [file("/p/dist/sub/c")];
  // The parent was loaded on opening, so the rename reads it again, and "c" appears without a
  // report from the host.
  await store().renameNodeInTree("/p/dist/sub/b", "c");
  expect(await shown()).toEqual(["/p/dist/sub/c"]);
});

// The tree starts empty, so adding the file must also add the two folders above it. The host
// refuses the second file, which therefore must not show up beside them.
it("creates a file in its place in the tree, and says when it can't", async () => {
  transport.answer("createFile", (path: string) => path === "/p/src/deep/new.ts");
  expect(await store().createFile("/p", "/p/src/deep", "new.ts")).toBe(true);
  expect(await store().createFile("/p", "/p", "there.ts")).toBe(false);
  expect(store().directoryTree).toMatchObject([
    { path: "/p/src", children: [{ path: "/p/src/deep", children: [{ path: "/p/src/deep/new.ts" }] }] },
  ]);
});

// Each kind has its own channel. Folders can be deleted here and files can't, so "/p/src" goes and
// "/p/b" stays.
it("deletes an entry by its kind, and only shows it gone when the host has done it", async () => {
  store().setDirectoryTree([folder("/p/src", [file("/p/src/a")]), file("/p/b")]);
  store().setSelectedPaths(["/p/src", "/p/src/a"]);
  transport.answer("deleteFolder", () => true);
  transport.answer("deleteFile", () => false);
  await store().deleteNode("/p/src");
  await store().deleteNode("/p/b");
  expect(store().directoryTree.map(({ path }) => path)).toEqual(["/p/b"]);
  // Only the deleted path itself leaves the selection; the file that was inside the folder is
  // still in it.
  expect([...store().selectedPaths]).toEqual(["/p/src/a"]);
});

it("leaves a menu open that the user has opened during a slow deletion", async () => {
  const [a, b] = [file("/p/a"), file("/p/b")];
  store().setDirectoryTree([a, b]);
  transport.answer("deleteFile", () => true);
  // The deletion isn't awaited yet, so the menu for the other file opens while the host is still
  // busy.
  const deletion = store().deleteNode("/p/a");
  store().setContextMenu({ node: b, position: { x: 0, y: 0 } });
  await deletion;
  expect(store().contextMenu?.node).toBe(b);
});

it("keeps a renamed folder open, and what is selected in it", async () => {
  // "/p/src2" starts with the same characters as "/p/src" but isn't inside it, so the rename must
  // leave its path alone.
  store().setDirectoryTree([folder("/p/src", [file("/p/src/a")]), file("/p/src2")]);
  store().setExpandedFolders(new Set(["/p", "/p/src"]));
  store().setSelectedPaths(["/p/src/a", "/p/src2"]);
  transport.answer("renameNode", () => true);
  await store().renameNodeInTree("/p/src", "lib");
  expect([...store().expandedFolders]).toEqual(["/p", "/p/lib"]);
  expect([...store().selectedPaths]).toEqual(["/p/lib/a", "/p/src2"]);
});

it("sorts folders first, files by name or tokens", async () => {
  store().setDirectoryTree([file("/p/b", { token_count: 3 }), folder("/p/z"), file("/p/a"), folder("/p/c")]);
  const shown = async (key?: "name" | "tokens") => {
    if (key) store().setSort(key);
    // The wait covers both delays: 100 ms after a change of the sort order and 150 ms after new
    // token counts.
    await vi.advanceTimersByTimeAsync(150);
    return store()
      .sortedDirectoryTree.map(({ name }) => name)
      .join("");
  };
  // Folders "c" and "z" come before files "a" and "b". Choosing the current key again reverses
  // each group but keeps folders first, which gives "zcba".
  expect(await shown()).toBe("czab");
  expect(await shown("name")).toBe("zcba");
  expect(await shown("tokens")).toBe("czab");
  useTokenCountStore.getState().mergeTokenCounts({ "/p/a": 9 });
  // With 9 tokens, "a" now comes after "b" with 3, so new counts alone are enough to sort the tree
  // again.
  expect(await shown()).toBe("czba");
});

it("marks entries and sums the tokens of selected files", async () => {
  store().setDirectoryTree([folder("/p/src", [file("/p/src/a"), file("/p/src/b")]), file("/p/c")]);
  useTokenCountStore.getState().mergeTokenCounts({ "/p/src": 100, "/p/src/a": 5, "/p/src/b": 7 });
  const marks = async () => {
    await vi.advanceTimersByTimeAsync(100);
    return [store().selectionStates.get("/p/src"), store().rootSelectionState];
  };
  store().toggleFileSelection("/p/src/a");
  expect(await marks()).toEqual(["intermediate", "intermediate"]);
  store().toggleDirectorySelection("/p/src");
  // The root stays intermediate because "/p/c" isn't selected.
  expect(await marks()).toEqual(["selected", "intermediate"]);
  // The sum is 5 + 7 from the two files. The folder's own count of 100 must not be added, or its
  // files would be counted twice.
  expect(useTokenCountStore.getState().totalSelectedTokens).toBe(12);
  store().toggleDirectorySelection("/p/src");
  expect([...store().selectedPaths]).toEqual([]);
});

it("hands a chat's selection to its keeper and shows it when it comes back", () => {
  const kept: unknown[] = [];
  registerSelectionPersistence((selection) => kept.push(selection));
  // No chat owns the selection yet, so the toggle changes the store directly and the keeper gets
  // nothing.
  store().toggleFileSelection("/p/a");
  expect([...store().selectedPaths]).toEqual(["/p/a"]);
  store().setSelectedPaths(["/p/a"], "/p", "chat");
  store().toggleFileSelection("/p/b");
  expect(kept).toEqual([{ owner: { projectPath: "/p", sessionId: "chat" }, paths: ["/p/a", "/p/b"] }]);
  // With an owner, the toggle only hands the new paths to the keeper. The store shows the old
  // selection until the keeper sets the new one.
  expect([...store().selectedPaths]).toEqual(["/p/a"]);
  // The keeper is registered outside the store's data, so resetting the store wouldn't remove it.
  registerSelectionPersistence(() => {});
});

it("refreshes token counts once at a time and recovers from a failure", async () => {
  const tokens = useTokenCountStore.getState;
  tokens().mergeTokenCounts({ "/p/old": 1 });
  transport.answer("refresh-token-counts", () => {});
  transport.answer("get-directory-token-counts", () => ({ "/p": 4 }));
  await Promise.all([tokens().refreshTokenCounts("/p"), tokens().refreshTokenCounts("/p")]);
  expect(callsOf("refresh-token-counts")).toBe(1);
  // The refresh still counts as running after both calls have resolved. The fetched counts replace
  // the earlier ones, so "/p/old" falls back to 0.
  expect([tokens().isRefreshing, tokens().getTokenCount("/p"), tokens().getTokenCount("/p/old")]).toEqual([
    true,
    4,
    0,
  ]);
  // Ends the first refresh, since a call during a running one would send no request.
  tokens().setIsRefreshing(false);
  transport.answer("refresh-token-counts", () => {
    throw new Error("no project");
  });
  await tokens().refreshTokenCounts("/p");
  // After a failed request the flag must be cleared, or later refreshes would be blocked.
  expect(tokens().isRefreshing).toBe(false);
});
