// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { PermissionMode } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { DEFAULT_INPUT, promptInputStore, streamRegistry, useChatStore } from "../../../chat";
import { connectContext } from "../../needs";
import { openFakeHost } from "../../testing/openFakeHost";
import { useRemoteSessionStore } from "../remoteSession/remoteSessionStore";
import { releaseUnappliedSteers, takeAppliedInjections } from "./applied";
import { pendingInjections } from "./pendingInjections";
import { pendingPermissions } from "./pendingPermissions";
import { isQueuedMessageInFlight, STEERABLE_STREAM_META } from "./queue";
import { queuedDrafts } from "./queuedDrafts";
import { useQueueMarksStore } from "./queueMarksStore";
import { reclaimQueuedIntoComposer } from "./reclaim";
import { sendAllQueuedNow, sendQueuedNow } from "./sendNow";
import { steerQueuedIntoTurn } from "./steer";
import { withdrawQueuedMessage } from "./withdraw";

const draft = (text: string) => ({ ...DEFAULT_INPUT, text });
const queue = (...ids: string[]) => {
  for (const id of ids)
    queuedDrafts.set(id, {
      chatId: "c",
      draft: draft(id),
      steerable: { text: id, images: [], attachments: [] },
    });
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
  host.answer("remote-session:cancel-queued", () => true);
  streamRegistry.register({
    requestId: "r",
    sessionId: "c",
    messageId: "m",
    meta: { ...STEERABLE_STREAM_META },
  });
  return () => {
    streamRegistry.cancelAll();
    pendingInjections.clear();
    queuedDrafts.clear();
    useQueueMarksStore.setState({ queueIds: new Set() });
  };
});
const injected = () => host.callsOf("llm:inject-user-message").map(([text]) => text);
const idOf = (place: number) => host.callsOf("llm:inject-user-message")[place][3] as string;

it("sends a waiting message into the running request, and takes it out of the queue once it was read", async () => {
  queue("a", "b");
  expect(await steerQueuedIntoTurn("c", ["a", "b", "unknown"])).toEqual(["a", "b"]);
  expect(host.callsOf("llm:inject-user-message")[0].slice(0, 3)).toEqual([
    "a",
    "r",
    [{ type: "text", text: "a" }],
  ]);
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual(["a"]);
  expect(injected()).toEqual(["a", "b"]);

  expect(takeAppliedInjections("r", [" "])).toEqual([]);
  expect(takeAppliedInjections("r", [idOf(0)]).map(({ payload }) => payload.text)).toEqual(["a"]);
  expect(host.callsOf("remote-session:cancel-queued")).toEqual([["c", "a"]]);
  expect(isQueuedMessageInFlight("c", "b")).toBe(true);
  releaseUnappliedSteers(pendingInjections.take("r"));
  expect(isQueuedMessageInFlight("c", "b")).toBe(false);
});

it("tells with a message what the running turn can't know", async () => {
  host.answer("fcs:takeNews", () => [{ filePath: "/work/app/a.ts", isPutBack: false }]);
  useChatStore.getState().updateChatState({ permissionMode: PermissionMode.ReadOnly }, "c");
  queue("a");
  await steerQueuedIntoTurn("c", ["a"]);
  const [typed, , blocks] = host.callsOf("llm:inject-user-message")[0];
  expect(typed).toBe("a");
  expect(blocks).toMatchObject([{ text: expect.stringMatching(/"Chat" now.*taken back.*a\.ts.*\n\na$/s) }]);
});

it("leaves a message in the queue that can't join the request", async () => {
  queue("a");
  pendingPermissions.add("c", "question");
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual([]);
  pendingPermissions.clear();
  host.answer("llm:inject-user-message", () => {
    throw new Error("ended");
  });
  expect(await steerQueuedIntoTurn("c", ["a"])).toEqual([]);
  expect(isQueuedMessageInFlight("c", "a")).toBe(false);
  expect(pendingInjections.has("r")).toBe(false);
});

it("calls back only the message that the user takes back", async () => {
  queue("a", "b");
  await steerQueuedIntoTurn("c", ["a", "b"]);
  let finishCancel = () => {};
  host.answer("llm:cancel-user-injection", () => new Promise<void>((resolve) => (finishCancel = resolve)));
  expect(await withdrawQueuedMessage("c", "a")).toBe(true);
  expect(injected()).toEqual(["a", "b"]);
  finishCancel();
  await vi.waitFor(() => expect(injected()).toEqual(["a", "b", "b"]));
  expect(idOf(2)).not.toBe(idOf(1));
  // The model had read the first one just before.
  expect(takeAppliedInjections("r", [idOf(0)])).toHaveLength(1);
});

it("breaks into the running turn, or takes its place", async () => {
  const abortSessionWorkflow = vi.fn(async () => {});
  connectContext.some({ abortSessionWorkflow });
  queue("a", "b");
  expect(await sendAllQueuedNow("c")).toBe(true);
  expect(host.callsOf("llm:flush-user-injection")).toEqual([["r", [idOf(0), idOf(1)]]]);

  streamRegistry.cancelAll();
  useChatStore.getState().beginTurn("c", {}, "turn");
  host.answer(
    "remote-session:move-queued-next",
    (_chat: string, _id: string, token: string) => token === "turn",
  );
  pendingInjections.clear();
  useQueueMarksStore.setState({ queueIds: new Set() });
  expect(await sendQueuedNow("c", ["b"])).toBe(true);
  expect(abortSessionWorkflow).toHaveBeenCalledWith("c", { keepBackgroundTasks: true });
  host.answer("remote-session:move-queued-next", () => false);
  host.answer("remote-session:send-queued-now", () => false);
  expect(await sendQueuedNow("c", ["b"])).toBe(false);
});

it("puts messages back before what is being written, unless their turn has come", async () => {
  const entries = queue("a", "late", "b");
  host.answer("remote-session:cancel-queued", (_chat: string, id: string) => id !== "late");
  promptInputStore.getState().setInput("c", { text: "draft", images: ["data:x"] });
  expect(await reclaimQueuedIntoComposer("c", entries)).toBe(true);
  expect(promptInputStore.getState().getInput("c")).toMatchObject({
    text: "a\nb\ndraft",
    images: ["data:x"],
  });
});
