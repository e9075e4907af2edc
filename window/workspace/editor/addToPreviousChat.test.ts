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

test("lines go to the chat that opened the file, else to the one in view, else to the latest", () => {
  const tabs = [chat("old", 1), chat("new", 2), file("C:\\a", "old"), file("/b", "closed")] as Tab[];
  const target = (path: string, activeTabId: string) => chatForLinesOf(path, { tabs, activeTabId })?.id;
  expect([target("C:/a", "new"), target("/b", "old"), target("/b", "/b")]).toEqual(["old", "old", "new"]);
  expect(chatForLinesOf("/b", { tabs: tabs.slice(2), activeTabId: "/b" })).toBeUndefined();
});
