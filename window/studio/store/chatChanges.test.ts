// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import type { TabStore } from "../../chat";
import { useNotificationQueueStore } from "../../notices";
import { deleteChat, forkChatIn, renameChat } from "./chatChanges";
import { useStudioProjectsStore } from "./studioProjectsStore";

it("says so when the host couldn't rename, delete or copy a chat, and shows the chat as it is", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const rows = ["Beds", "Plan"].map((title) => ({ id: title, title, createdAt: 1, updatedAt: 1 }));
  useStudioProjectsStore.setState({ chatsByProject: { "/garden": rows } });
  host.answer("chat:rename-chat", () => false);
  host.answer("chat:delete-chat", () => false);
  host.answer("chat:fork-chat", () => null);
  const tabs = { getState: () => ({ activeTabId: "Plan" }) } as TabStore;

  await renameChat("/garden", "Beds", "Roses");
  await deleteChat(tabs, "/garden", "Plan");
  await forkChatIn("/garden", "Plan", "Plan");
  const told = useNotificationQueueStore.getState().getTransientErrors();
  expect(told.map(({ message }) => message)).toEqual([
    "Couldn't save change to Beds",
    "Couldn't save change to Plan",
    "Couldn't save change to Plan fork 1",
  ]);
  expect(useStudioProjectsStore.getState().chatsByProject["/garden"]).toEqual(rows);
});
