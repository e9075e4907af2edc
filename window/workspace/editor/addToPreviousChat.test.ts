// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { Tab } from "../../chat";
import { chatForLinesOf } from "./addToPreviousChat";

const chat = (id: string, updatedAt: number) => ({ id, type: "chat", updatedAt });
const file = (filePath: string, sourceChatId?: string) => ({
  id: filePath,
  type: "file",
  filePath,
  sourceChatId,
});

test("lines go to the chat that opened the file, else to the user's beside it, else to the latest", () => {
  // The chat that opened `/b` has no tab here, so looking for it finds nothing.
  const tabs = [chat("old", 1), chat("new", 2), file("C:\\a", "old"), file("/b", "closed")] as Tab[];
  const target = (path: string, chatId: string | null) => chatForLinesOf(path, tabs, chatId)?.id;
  // `C:/a` finds the tab of `C:\a`, whose chat wins over the active one. `/b` goes to the active
  // chat or, without one, to "new", which has the higher `updatedAt`.
  expect([target("C:/a", "new"), target("/b", "old"), target("/b", null)]).toEqual(["old", "old", "new"]);
  // Only the two file tabs are left.
  expect(chatForLinesOf("/b", tabs.slice(2), null)).toBeUndefined();
});
