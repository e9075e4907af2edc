// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { PermissionRequest, SessionEvent } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { openFakeHost } from "../../testing/openFakeHost";
import { useRemoteSessionStore } from "./remoteSessionStore";

const store = useRemoteSessionStore.getState;
const state = (chatId = "c") => store().bySession[chatId];
/**
 * Goes on counting across the tests, because the store lives as long as the file and ignores
 * numbers it has already passed for chat "c".
 */
let seq = 0;
const happen = (...events: SessionEvent[]) => {
  for (const event of events) store().applyEnvelope({ chatId: "c", seq: ++seq, event });
};
const start = (source: string): SessionEvent => ({ kind: "turn-start", data: { source, turnId: "t" } });
const say = (text: string): SessionEvent => ({ kind: "delta", data: { type: "content", text } });
const call = (id: string): SessionEvent => ({ kind: "tool-call", data: { id, name: "Bash" } });

it("takes each event once, and a repeated state always", () => {
  // The text of each event is its own number, so the collected text shows which events were
  // applied and in what order.
  const tell = (seq: number, resync = false) =>
    store().applyEnvelope({ chatId: "n", seq, resync, event: say(String(seq)) });
  // The repeated 2 and 1 are skipped, which gives "123". The resync adds "1" without touching the
  // last number, which stays 3. So the next 3 is skipped, 4 is applied, and the text is "12314".
  for (const seq of [1, 2, 2, 1, 3]) tell(seq);
  tell(1, true);
  tell(3);
  tell(4);
  expect(state("n").text).toBe("12314");
  // Clearing also forgets the last number. Otherwise event 1 would be taken for an old one.
  store().clearSession("n");
  tell(1);
  expect(state("n").text).toBe("1");
});

it("follows a turn from elsewhere, but not the window's own", () => {
  happen(start("phone"), say("Hel"), say("lo"), call("a"), say(" world"));
  happen({ kind: "tool-result", data: { toolCallId: "a", isError: false } });
  // No call "b" was announced, so it appears with the fallback name "tool".
  happen({ kind: "tool-result", data: { toolCallId: "b", isError: true } });
  const done = { id: "a", name: "Bash", status: "done" };
  expect(state()).toMatchObject({
    isActive: true,
    text: "Hello world",
    segments: [
      { kind: "text", text: "Hello" },
      { kind: "tool", tool: done },
      { kind: "text", text: " world" },
      { kind: "tool", tool: { id: "b", name: "tool", status: "error" } },
    ],
  });
  // The start wipes the phone's turn, and the window's own text and call are ignored, but the end
  // still counts.
  happen(start("desktop"), say("own"), call("c"), { kind: "turn-end", data: { status: "completed" } });
  expect(state()).toMatchObject({ text: "", tools: [], isOwnTurn: false, lastStatus: "completed" });
});

it("answers what is asked, and keeps how it was settled", () => {
  const host = openFakeHost(createFakeTransport());
  const permission = { requestId: "q" } as PermissionRequest;
  happen(start("phone"), { kind: "permission-request", data: permission });
  // Settling another request must leave "q" open, or the answer below would send nothing.
  happen({ kind: "permission-resolved", data: { requestId: "other", resolvedBy: "user", allowed: false } });
  store().answerPermission("c", true, { userAnswers: [{ question: "?", answer: "!" }] });
  // The first answer closed the request at once, without waiting for the host, so this one sends
  // nothing.
  store().answerPermission("c", true);
  expect(host.callsOf("remote-session:permission-response")).toEqual([
    [{ requestId: "q", approved: true, saveToChat: false, userAnswers: [{ question: "?", answer: "!" }] }],
  ]);
  happen({ kind: "permission-resolved", data: { requestId: "q", resolvedBy: "user", allowed: true } });
  // The later event replaces `resolvedBy` but keeps `allowed` from the one before.
  happen({ kind: "question-resolved", data: { questionId: "q", resolvedBy: "timeout" } });
  expect(state().settlement).toEqual({ requestId: "q", resolvedBy: "timeout", allowed: true });
});

it("changes nothing for an empty queue that stays empty", () => {
  // Compares the record itself, not its content: a new object would make subscribers update for
  // nothing. "meta" has no case in `foldEvent` and must change nothing either.
  const before = store().bySession;
  happen({ kind: "queue", data: { messages: [] } }, { kind: "meta", data: { title: "x" } });
  expect(store().bySession).toBe(before);
});
