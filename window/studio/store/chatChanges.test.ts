// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { connectChat, type TabStore } from "../../chat";
import { useNotificationQueueStore } from "../../notices";
import { deleteChat, forkChatIn, moveChatToProject, renameChat } from "./chatChanges";
import { useStudioProjectsStore } from "./studioProjectsStore";

// The real bridge runs over a fake transport, so the refusals take the same way as a real host's
// answers.
it("says so when the host couldn't rename, delete or copy a chat, and shows the chat as it is", async () => {
  const host = createFakeTransport();
  // Puts `hostAPI` on the window, where the code under test looks it up at each call.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const rows = ["Beds", "Plan"].map((title) => ({ id: title, title, createdAt: 1, updatedAt: 1 }));
  // The messages take a chat's title from these rows, and the fork's number is chosen from their
  // titles.
  useStudioProjectsStore.setState({ chatsByProject: { "/garden": rows } });
  host.answer("chat:rename-chat", () => false);
  host.answer("chat:delete-chat", () => false);
  host.answer("chat:fork-chat", () => null);
  // "Plan" is the active chat, but a refused deletion returns before the other tabs are looked at,
  // so this one field is enough.
  const tabs = { getState: () => ({ activeTabId: "Plan" }) } as TabStore;

  await renameChat("/garden", "Beds", "Roses");
  await deleteChat(tabs, "/garden", "Plan");
  // "Plan" carries no fork number, so the first free one is 1, and the message names the copy that
  // wasn't made.
  await forkChatIn("/garden", "Plan", "Plan");
  const told = useNotificationQueueStore.getState().getTransientErrors();
  // The first message says "Beds" and not "Roses", because the title is read from the row, which a
  // refused rename leaves alone.
  expect(told.map(({ message }) => message)).toEqual([
    "Couldn't save change to Beds",
    "Couldn't save change to Plan",
    "Couldn't save change to Plan fork 1",
  ]);
  expect(useStudioProjectsStore.getState().chatsByProject["/garden"]).toEqual(rows);
});

it.each([
  ["follows a moved chat that was shown", "Next", { chatId: "Beds", projectPath: "/pond" }],
  ["leaves the user alone who has gone to another chat during the move", "Other", null],
])("%s", async (_what, shownAfterwards, opened) => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // Stands for what the window shows. The fakes below change this one object, and `getState`
  // copies it anew at each call.
  const shown = { currentPath: "/garden", tabs: [{ id: "Beds" }], activeTabId: "Beds" };
  // Closing the tab activates "Next" before the move notes where the user is, so "Next" is the
  // place to compare with.
  const handleCloseTab = async () => Object.assign(shown, { activeTabId: "Next" });
  const tabs = { getState: () => ({ ...shown, handleCloseTab }) } as unknown as TabStore;
  // Changes the active tab while the move is under way. "Next" equals the noted place, so the chat
  // is opened in its new project; "Other" differs, so nothing is opened.
  host.answer("studio:move-chat", () => {
    shown.activeTabId = shownAfterwards;
    return { ok: true };
  });
  connectChat.some({ isDagChildChat: () => false });
  // Starts from null, so that null at the end proves that no chat was opened.
  useStudioProjectsStore.setState({ pendingAction: null });
  await moveChatToProject(tabs, "Beds", "/garden", "/pond");
  const { pendingAction } = useStudioProjectsStore.getState();
  expect(pendingAction).toEqual(opened && expect.objectContaining(opened));
});
