// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { type ModelPreset, PermissionMode } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { promptInputStore, streamRegistry, useChatStore } from "../../../chat";
import { connectContext } from "../../needs";
import { openFakeHost } from "../../testing/openFakeHost";
import { useRemoteSessionStore } from "../remoteSession/remoteSessionStore";
import { pendingPermissions } from "./pendingPermissions";
import { isWaitingForModel, sentMessages, steerableStreamMeta } from "./queue";
import { sendAllQueuedNow, sendQueuedNow } from "./sendNow";
import { releaseUnappliedSteers, steerQueuedIntoTurn, takeAppliedInjections } from "./steer";
import { reclaimQueuedIntoComposer } from "./takeBack";

/**
 * Fills both places that steering reads: `sentMessages` with what can be sent, and the session
 * store with the queue as the host reports it. Each message's text is its own id, so the expected
 * values below can be read as ids.
 */
const queue = (...ids: string[]) => {
  for (const id of ids)
    sentMessages.set(id, { chatId: "c", steerable: { text: id, images: [], attachments: [] } });
  const messages = ids.map((queueId) => ({ queueId, prompt: queueId, status: "queued" as const }));
  useRemoteSessionStore
    .getState()
    .applyEnvelope({ chatId: "c", seq: 1, resync: true, event: { kind: "queue", data: { messages } } });
  return messages;
};

let host: ReturnType<typeof openFakeHost>;
beforeEach(() => {
  host = openFakeHost(createFakeTransport());
  for (const channel of ["llm:inject-user-message", "llm:cancel-user-injection", "llm:flush-user-injection"])
    host.answer(channel, () => undefined);
  // The meta records the model chosen at this moment, so a test that changes the model afterwards
  // makes the request unfit for new messages.
  streamRegistry.register({
    requestId: "r",
    sessionId: "c",
    messageId: "m",
    meta: steerableStreamMeta("c"),
  });
  // Vitest runs the returned function after each test. The steering maps belong to their modules
  // and would otherwise carry messages into the next test.
  return () => {
    streamRegistry.cancelAll();
    releaseUnappliedSteers("r");
    sentMessages.clear();
  };
});
const injected = () => host.callsOf("llm:inject-user-message").map(([text]) => text);
const applied = (ids?: string[]) => takeAppliedInjections("r", ids).map(({ id }) => id);

it("hands each waiting message to the running request once, and knows it when the model has it", async () => {
  queue("a", "b", "c");
  // Both calls run at once and both name "a". The second finds it already on its way and waits for
  // the same promise, so the host gets it once. "unknown" was never sent from this page; it's
  // skipped without holding up "c".
  const [first, second] = await Promise.all([
    steerQueuedIntoTurn("c", ["a"]),
    steerQueuedIntoTurn("c", ["a", "b", "unknown", "c"]),
  ]);
  expect([first, second]).toEqual([["a"], ["a", "b", "c"]]);
  expect(host.callsOf("llm:inject-user-message")).toEqual(
    ["a", "b", "c"].map((id) => [id, "r", [{ type: "text", text: id }], id]),
  );
  // A receipt with an id that matches nothing takes nothing, unlike one without ids, which takes
  // whatever is left: here "c", after "b" and "a" were taken in the receipt's order.
  expect(applied([" "])).toEqual([]);
  expect(applied(["b", "a"])).toEqual(["b", "a"]);
  expect(applied()).toEqual(["c"]);
});

it("tells with a message what the running turn can't know", async () => {
  host.answer("fcs:takeNews", () => [{ filePath: "/work/app/a.ts", isPutBack: false }]);
  useChatStore.getState().updateChatState({ permissionMode: PermissionMode.ReadOnly }, "c");
  queue("a");
  await steerQueuedIntoTurn("c", ["a"]);
  // The host gets the typed text and the blocks separately: the reminders go only into the blocks,
  // before the message.
  const [typed, , blocks] = host.callsOf("llm:inject-user-message")[0];
  expect(typed).toBe("a");
  expect(blocks).toMatchObject([{ text: expect.stringMatching(/"Chat" now.*taken back.*a\.ts.*\n\na$/s) }]);
});

it("leaves a message in the queue that can't join the request", async () => {
  queue("a");
  // Without a third argument this counts as a call that needs consent, whatever the id says, so no
  // request is picked as a target.
  pendingPermissions.add("c", "question");
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual([]);
  pendingPermissions.clear();
  host.answer("llm:inject-user-message", () => {
    throw new Error("ended");
  });
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual([]);
  host.answer("llm:inject-user-message", () => undefined);
  // The failed attempt was forgotten, so the same message can be tried again. That's why "a" was
  // injected twice.
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual(["a"]);
  expect(injected()).toEqual(["a", "a"]);
  queue("b");
  // The request was registered with no model chosen. Now the chat's choice differs from that
  // record, so "b" stays queued; setting it back to null makes the two equal again.
  const mainModelPreset = { provider_id: "local", model_id: "small" } as ModelPreset;
  useChatStore.getState().updateChatState({ mainModelPreset }, "c");
  expect([await steerQueuedIntoTurn("c", ["b"]), isWaitingForModel("c")]).toEqual([[], true]);
  useChatStore.getState().updateChatState({ mainModelPreset: null }, "c");
  expect(isWaitingForModel("c")).toBe(false);
});

it("calls a message back that was taken back while it was handed over", async () => {
  queue("a");
  // The message disappears while the host handles the call, after the check before sending has
  // passed. Only the second check, after the call, can notice it and cancel the injection.
  host.answer("llm:inject-user-message", () => void sentMessages.delete("a"));
  await steerQueuedIntoTurn("c", ["a"]);
  expect(host.callsOf("llm:cancel-user-injection")).toEqual([["r", "a"]]);
});

it("breaks into the running turn, or takes its place", async () => {
  const abortSessionWorkflow = vi.fn(async () => {});
  connectContext.some({ abortSessionWorkflow });
  queue("a", "b");
  expect(await sendAllQueuedNow("c")).toBe(true);
  expect(host.callsOf("llm:flush-user-injection")).toEqual([["r", ["a", "b"]]]);

  // With no live request left, sending falls back to the host's queue. The turn's token is needed
  // for that: without one, the host isn't asked to move the message next.
  streamRegistry.cancelAll();
  useChatStore.getState().beginTurn("c", {}, "turn");
  host.answer(
    "remote-session:move-queued-next",
    (_chat: string, _id: string, token: string) => token === "turn",
  );
  expect(await sendQueuedNow("c", ["b"])).toBe(true);
  expect(abortSessionWorkflow).toHaveBeenCalledWith("c", { keepBackgroundTasks: true });
  // When the message can't be moved next, the host's answer to the direct send becomes the result,
  // and the workflow isn't aborted for it.
  host.answer("remote-session:move-queued-next", () => false);
  host.answer("remote-session:send-queued-now", () => false);
  expect(await sendQueuedNow("c", ["b"])).toBe(false);
});

it("puts messages back before what is being written, unless their turn has come", async () => {
  const entries = queue("a", "late", "b");
  // Null stands for a message that can't be taken back any more, so "late" is left out. The others
  // are given back last first, each before the present text: "b" before "draft", then "a" before
  // both.
  host.answer("unsent:take-back", (_chat: string, id: string) => (id === "late" ? null : { text: id }));
  promptInputStore.getState().setInput("c", { text: "draft" });
  expect(await reclaimQueuedIntoComposer("c", entries)).toBe(true);
  expect(promptInputStore.getState().getInput("c").text).toBe("a\nb\ndraft");
});
