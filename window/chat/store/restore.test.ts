// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import {
  type AssistantMessageData,
  type ChatMessage,
  CLOSED_EARLY,
  type ModelProvider,
  PermissionMode,
  type UserMessageData,
} from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { getDisplayName, LOCAL_PROVIDER, resolveEffectiveMainPreset } from "../../catalogue";
import { useFileBrowserStore } from "../../files";
import { getChatStorage } from "../persistence/chatStorage";
import { answerChats, message } from "../testing/fakeChatHost";
import { chatStore } from "./chatStore";
import { updateChatPermissionMode } from "./updateChatPermissionMode";

const PROJECT = "/work/restored";
let transport: FakeTransport;
let host: ReturnType<typeof answerChats>;
let chatId: string;
/**
 * This is the getter itself, so each `chats()` call reads the store's current state and not one
 * captured at import.
 */
const chats = chatStore.getState;
/**
 * Reads `chatId` when called, so it follows a test that switches to another chat.
 */
const state = () => chats().getChatStateBySession(chatId);

// The store isn't reset between tests. A new random chat id keeps what one test leaves behind away
// from the next, while transport and host are built anew.
beforeEach(() => {
  transport = createFakeTransport();
  host = answerChats(transport);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  chatId = crypto.randomUUID();
  chats().setCurrentPath(PROJECT);
  // Restoring and saving look up a chat's project in the store, so the chat must be assigned to
  // one before a test uses it.
  chats().setSessionProject(chatId, PROJECT);
});

/** Delays the answer until the test calls the returned function. */
function holdAnswer(channel: string) {
  // The promise runs its callback at once, so `release` already is the real resolver when it's
  // returned. The empty function only gives the variable a first value.
  let release: (value: unknown) => void = () => {};
  const answer = new Promise((resolve) => {
    release = resolve;
  });
  // Each request on the channel gets the same promise, so a single release answers all that are
  // waiting.
  transport.answer(channel, () => answer);
  return release;
}

it("loads a chat's messages once for all who ask, and stores those of an older form anew", async () => {
  const old = message("a", null);
  // The older form names the fields `fileName` and `size`. The checks below expect `name` and
  // `fileSize` instead.
  Object.assign(old.messageData, { fileAttachments: [{ fileName: "plan.pdf", size: 3 }] });
  host.seed(chatId, [old], ["a"]);
  // Both calls start before either has finished, so the second meets a load that is still under
  // way.
  await Promise.all([chats()._restoreChatMessages(chatId), chats()._restoreChatMessages(chatId)]);
  const files = (of: ChatMessage | null) => (of?.messageData as UserMessageData | undefined)?.fileAttachments;
  expect(files(chats().getMessage(chatId, "a"))).toMatchObject([{ name: "plan.pdf", fileSize: 3 }]);
  // The host's copy is checked as well as the window's, since a conversion made only in memory
  // would leave the old form stored.
  expect(files(host.historyOf(chatId).messages[0])).toMatchObject([{ name: "plan.pdf", fileSize: 3 }]);
  expect(state()?.historyRevision).toBe(2);
});

it("tells of a reply that its turn could not end, and waits for one whose turn runs", async () => {
  const replyOf = (of: ChatMessage | null) => of?.messageData as AssistantMessageData | undefined;
  for (const isGenerating of [true, false]) {
    transport.answer("chat:is-generating", () => isGenerating);
    const reply = message("b", "a", { isUser: false });
    // Marks the reply as one that was stored while it was still being written.
    Object.assign(reply.messageData, { isStreaming: true });
    // Each pass needs a chat of its own, or the second would find the messages that the first has
    // already loaded.
    chatId = crypto.randomUUID();
    chats().setSessionProject(chatId, PROJECT);
    host.seed(chatId, [message("a", null, { children_id: ["b"] }), reply], ["a", "b"]);
    await chats()._restoreChatMessages(chatId);
    // While the turn runs, the reply has no stop reason and the host's copy still streams. Once no
    // turn runs, the reply ends with "error" and the host's copy no longer streams.
    expect(replyOf(chats().getMessage(chatId, "b"))?.stopReason).toBe(isGenerating ? undefined : "error");
    expect(replyOf(host.historyOf(chatId).messages[1])?.isStreaming).toBe(isGenerating);
  }
});

it("completes an abandoned reply with the calls that only the host has on record", async () => {
  transport.answer("chat:is-generating", () => false);
  const recorded = (toolCallId: string, more: object) => ({
    call: { toolCallId, name: "Bash" },
    startedAt: 1,
    printed: "",
    ...more,
  });
  // The host knows two calls: "done" has a result, while "cut" has only printed "half". The reply
  // below announces "done" and "never made", so each side has one call that the other lacks.
  transport.answer("chat:get-recorded-calls", () => ({
    replyId: "b",
    calls: [recorded("done", { result: { raw: "made" } }), recorded("cut", { printed: "half" })],
  }));
  const announced = (toolCallId: string) => ({
    type: "tool_event",
    content: { eventType: "start", toolCallId, toolName: "Bash", payload: {} },
  });
  const reply = message("b", null, { isUser: false });
  Object.assign(reply.messageData, {
    isStreaming: true,
    responseContent: [announced("done"), announced("never made")],
  });
  host.seed(chatId, [reply], ["b"]);
  await chats()._restoreChatMessages(chatId);
  // `toMatchObject` compares array lengths, so exactly two items may remain. "done" turns from a
  // start into its result, "cut" is added as stopped with what it had printed, and "never made" is
  // dropped because the host has no record of it.
  expect(host.historyOf(chatId).messages[0].messageData).toMatchObject({
    stopReason: "error",
    errorMessage: CLOSED_EARLY,
    responseContent: [
      { content: { toolCallId: "done", eventType: "result", payload: { raw: "made" } } },
      {
        content: { toolCallId: "cut", eventType: "result", payload: { ending: "stopped", printed: "half" } },
      },
    ],
  });
});

it("leaves a reply open in which a call awaits its permission", async () => {
  // No turn is running, which in the tests above is enough to end a reply with an error. Only the
  // pending question makes the difference here.
  transport.answer("chat:is-generating", () => false);
  const permissionInfo = { type: "command", command: "ls" };
  const call = { eventType: "call", toolCallId: "t", toolName: "Bash", payload: { permissionInfo } };
  const reply = message("b", null, { isUser: false });
  Object.assign(reply.messageData, {
    isStreaming: true,
    responseContent: [{ type: "tool_event", content: call }],
  });
  // `askingCallId` names the same call as the reply's `toolCallId`, "t". That ties the open
  // question to this reply.
  transport.answer("chat:get-recorded-calls", () => ({ calls: [], askingCallId: "t" }));
  host.seed(chatId, [reply], ["b"]);
  await chats()._restoreChatMessages(chatId);
  expect(chats().getMessage(chatId, "b")?.messageData).not.toHaveProperty("stopReason");
});

it("leaves alone what the user has chosen while the chat's records were loading", async () => {
  // Holding back this one answer keeps the restore unfinished while the choices below are made.
  const answerPaths = holdAnswer("chat:get-selected-paths");
  transport.answer("chat:get-branch-selections", () => ({ a: "old", b: "c" }));
  transport.answer("chat:get-approved-plan", () => ({ tasks: [], currentTaskIndex: 0 }));
  const restored = chats()._restoreChatState(chatId);
  await chats().setSelectedPathsForChat(PROJECT, chatId, ["mine.ts"], { persist: false });
  chats().updateChatState({ branchSelections: { a: "new" } }, chatId);
  answerPaths(["stored.ts"]);
  await restored;
  // Chosen files win as a whole, but branch selections are merged by key: "a" keeps the user's
  // "new", and "b", which the user never touched, comes from the host. The plan was not touched
  // either, so the stored one is taken.
  expect(state()).toMatchObject({
    selectedPaths: ["mine.ts"],
    branchSelections: { a: "new", b: "c" },
    approvedPlan: { tasks: [], currentTaskIndex: 0 },
    _modelLoadAttempted: true,
  });
});

it("keeps the files chosen in a new chat, and gives them to the host with the chat", async () => {
  const storage = getChatStorage(PROJECT);
  await storage.createChat("Chat", chatId);
  transport.answer("chat:create-chat", () => chatId);
  // The host answers with an empty list, which must not wipe out the choice made in the window.
  transport.answer("chat:get-selected-paths", () => []);
  await chats().setSelectedPathsForChat(PROJECT, chatId, ["mine.ts"]);
  await chats()._restoreChatState(chatId);
  expect(state()?.selectedPaths).toEqual(["mine.ts"]);
  const saved = () => transport.sent.filter(([channel]) => channel === "chat:save-selected-paths");
  // Up to here the choice lives only in the window, although `setSelectedPathsForChat` was called
  // without `persist: false`.
  expect(saved()).toEqual([]);
  // Once the chat is created at the host, the held files follow, in exactly one message.
  await storage.ensureChatExists(chatId);
  expect(saved()).toEqual([["chat:save-selected-paths", PROJECT, chatId, ["mine.ts"]]]);
});

it("gives the next chat the files that were ticked while none was in front", async () => {
  transport.answer("chat:create-chat", () => chatId);
  const other = crypto.randomUUID();
  chats().setSessionProject(other, PROJECT);
  const files = useFileBrowserStore.getState();
  // None of the tests above calls `setActiveSession`, so these ticks are made with no chat in
  // front. This test depends on that order.
  files.toggleMultipleFiles(["a.ts", "b.ts"]);
  chats().setActiveSession(chatId);
  expect(state()?.selectedPaths).toEqual(["a.ts", "b.ts"]);
  chats().setActiveSession(other);
  // The files went to the first chat alone, so the browser shows none for the second. Going back
  // must bring them up again.
  expect(useFileBrowserStore.getState().selectedPaths.size).toBe(0);
  chats().setActiveSession(chatId);
  expect([...useFileBrowserStore.getState().selectedPaths]).toEqual(["a.ts", "b.ts"]);
});

it("gives a chat its model for whoever waits, whatever the window shows meanwhile", async () => {
  const answerPaths = holdAnswer("chat:get-selected-paths");
  transport.answer("chat:get-model-config", () => ({
    mainModel: { provider_id: LOCAL_PROVIDER.id, model_id: "own" },
  }));
  const first = chats()._restoreChatState(chatId);
  const second = chats()._restoreChatState(chatId);
  // The window moves to another project while the restore is waiting. The model must still reach
  // the chat, whose own project hasn't changed.
  chats().setCurrentPath("/work/elsewhere");
  answerPaths([]);
  // `race` goes on as soon as either call is done, so neither may resolve before the model is in
  // the state. Waiting for both would hide a caller that was let go too early.
  await Promise.race([first, second]);
  expect(state()?.mainModelPreset).toMatchObject({ model_id: "own" });
});

// Each row holds whether the lost model was local and which model id should take its place. A
// local model gets no replacement (null), while another falls back to "m", the only model on
// offer.
it.each([
  [true, null],
  [false, "m"],
])(
  "keeps a chat's model in mind if its provider was deleted, and replaces none that was local (%s) unasked",
  async (isLocal, model_id) => {
    const mainModel = { provider_id: "deleted", model_id: "mine" };
    const config = { version: 1, mainModel, mainModelName: "Home mine", isLocal };
    // The model's name is stored beside its ids, as its provider can no longer be asked for it.
    transport.answer("chat:get-model-config", () => config);
    await chats()._restoreChatState(chatId);
    const other = { id: "other", name: "Other", apiEndpoint: "https://models.example", apiKey: "key" };
    const models = [{ id: "m", name: "m", max_tokens: 100_000 }];
    const providers = [{ ...other, models }] as ModelProvider[];
    const effective = resolveEffectiveMainPreset(state()?.mainModelPreset, providers, {});
    // No listed provider has the id "deleted", so this name can only come from the stored config.
    expect(getDisplayName(effective.intendedPreset, providers)).toBe("Home mine");
    expect(effective).toMatchObject({ isUnavailable: true, unavailabilityReason: "provider_not_found" });
    expect(effective.effectivePreset?.model_id ?? null).toBe(model_id);
  },
);

it("applies nothing to a chat that belongs to another project by then", async () => {
  const answerPaths = holdAnswer("chat:get-selected-paths");
  const restored = chats()._restoreChatState(chatId);
  // The chat changes projects after the request was sent but before its answer arrives, so
  // "stored.ts" belongs to the former project and must be ignored.
  chats().setSessionProject(chatId, "/work/elsewhere");
  answerPaths(["stored.ts"]);
  await restored;
  expect(state()?.selectedPaths).toEqual([]);
});

it("takes the path of a long chat from its history, and asks for no other meanwhile", async () => {
  const answerHistory = holdAnswer("chat:get-conversation-history");
  const restored = Promise.all([chats()._restoreChatMessages(chatId), chats()._restoreChatState(chatId)]);
  // Waits until the state restore has got as far as the model while the history is still held
  // back. A request for the path made up to that point would show in the list below.
  await expect.poll(() => state()?._modelLoadAttempted).toBe(true);
  answerHistory({ messages: [message("a", null)], activeBranchPath: ["a"], revision: 1 });
  await restored;
  expect(state()?.activeBranchPath).toEqual(["a"]);
  // Requests carry the channel, the project and the chat id in that order, so the third element
  // picks out those for this chat.
  const askedForThisChat = transport.sent.filter(([, , id]) => id === chatId).map(([channel]) => channel);
  // Shows that the filter does find this chat's requests. Without it, the next check would also
  // pass on an empty list.
  expect(askedForThisChat).toContain("chat:get-selected-paths");
  expect(askedForThisChat).not.toContain("chat:get-active-branch-path");
});

it("takes a permission mode back when the host refuses it", async () => {
  chats().ensureSessionInitialized(chatId);
  const change = () => updateChatPermissionMode({ chatId, projectPath: PROJECT, mode: 4 });
  transport.answer("chat:updatePermissionMode", () => false);
  // A refusal reports the mode that was in force before, and the state must show that mode again.
  expect(await change()).toEqual({ success: false, previousMode: PermissionMode.AskBeforeEdits });
  expect(state()?.permissionMode).toBe(PermissionMode.AskBeforeEdits);
  transport.answer("chat:updatePermissionMode", () => true);
  // `previousMode` is still `AskBeforeEdits`, so the refused attempt left nothing behind.
  expect(await change()).toEqual({ success: true, previousMode: PermissionMode.AskBeforeEdits });
  expect(state()?.permissionMode).toBe(PermissionMode.EverythingYes);
});

it("asks for the permissions of a chat again until the host has a record of it", async () => {
  chats().ensureSessionInitialized(chatId);
  transport.answer("chat:loadPermissions", () => ({ chatRecordMissing: true, permissionMode: 1 }));
  // An answer with `chatRecordMissing` yields no mode, even though it carries one, and doesn't
  // count as loaded. That is why the next call asks again.
  expect(await chats().ensureChatPermissionsHydrated(chatId)).toBeUndefined();
  transport.answer("chat:loadPermissions", () => ({ permissionMode: 7, fileEditingAllowed: true }));
  expect(await chats().ensureChatPermissionsHydrated(chatId)).toBe(PermissionMode.EditFreely);
  // The mode is returned only by the call that loads it. After that the chat counts as done, and
  // the result is undefined although the host would still answer.
  expect(await chats().ensureChatPermissionsHydrated(chatId)).toBeUndefined();
});
