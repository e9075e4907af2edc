// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { ChatMetadata } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { getChatRegistryStore, peekChatRegistryStore } from "./chatRegistry";

let transport: FakeTransport;
const chat = (id: string, updatedAt: number, fields: Partial<ChatMetadata> = {}): ChatMetadata => ({
  id,
  title: id,
  createdAt: 1,
  updatedAt,
  ...fields,
});

// The transport is new for each test, but the registries live as long as the module. That's why
// the tests that load or change chats each use a project path of their own.
beforeEach(() => {
  transport = createFakeTransport();
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
});

it("is one for each project, however its path is written", () => {
  expect(getChatRegistryStore()).toBe(getChatRegistryStore());
  const registry = getChatRegistryStore("C:\\Work\\App\\");
  expect(getChatRegistryStore("c:/work/app")).toBe(registry);
  // A call without a path returns the registry that was asked for last.
  expect(getChatRegistryStore()).toBe(registry);
  // Letter case counts here, because these paths have neither a drive letter nor a network prefix.
  expect(getChatRegistryStore("/Work/App")).not.toBe(getChatRegistryStore("/work/app"));
  expect(peekChatRegistryStore("/never/opened")).toBeNull();
});

it("loads page by page, and goes on after a page that failed", async () => {
  const registry = getChatRegistryStore("/work/pages").getState;
  // No answer is set yet, so this load fails. The offset stays at 0 and `hasMore` stays true,
  // which lets the next call try again.
  await registry().loadNextPage();
  expect(registry().pagination).toEqual({ loadedOffset: 0, total: null, hasMore: true, isLoading: false });

  const all = [chat("c", 3), chat("b", 2, { sessionType: "headless" }), chat("a", 1)];
  transport.answer(
    "chat:get-chat-page",
    (_project: string, { offset, limit }: { offset: number; limit: number }) => ({
      chats: all.slice(offset, offset + limit),
      total: 3,
      hasMore: offset + limit < 3,
    }),
  );
  // The second call finds `isLoading` set and returns at once. The offset is therefore 2 and not
  // 4.
  await Promise.all([registry().loadNextPage(2), registry().loadNextPage(2)]);
  expect(registry().pagination).toMatchObject({ loadedOffset: 2, hasMore: true });
  await registry().loadNextPage(2);
  // Has no effect, since the page before it already reported that nothing is left.
  await registry().loadNextPage(2);
  expect(registry().pagination).toMatchObject({ loadedOffset: 3, total: 3, hasMore: false });
  // The headless chat `b` was loaded too, but neither list shows it.
  expect(
    registry()
      .listInactive(new Set(["a"]))
      .map(({ id }) => id),
  ).toEqual(["c"]);
  expect(
    registry()
      .listActive(new Set(["a"]))
      .map(({ id }) => id),
  ).toEqual(["a"]);
});

it("renames and deletes only what the host renames and deletes", async () => {
  const registry = getChatRegistryStore("/work/changes").getState;
  registry().upsertChats([chat("a", 1)]);
  transport.answer("chat:rename-chat", (_project: string, _id: string, title: string) => title !== "No");
  expect([await registry().renameChat("a", "No"), await registry().renameChat("a", "Yes")]).toEqual([
    false,
    true,
  ]);
  expect(registry().getChat("a")?.title).toBe("Yes");
  // No answer is set for deleting, and the record must survive the failed attempt.
  expect(await registry().deleteChat("a")).toBe(false);
  expect(registry().getChat("a")).toBeDefined();
});
