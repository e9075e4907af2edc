/*
 * Drives `OpenTurns` with fake windows that only write each message into `sent`, and checks who is
 * told what and which turn is admitted. Each test gets a new object and fake timers, so the clock
 * moves only when a test advances it. `reserve` returns a state object that changes once the
 * turn's promise settles, so tests flush with `advanceTimersByTimeAsync(0)` before they read it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Caller } from "../channels";
import { OpenTurns } from "./openTurns";

const [a, b]: Caller[] = ["a", "b"].map((pageId) => ({ windowId: pageId, pageId }));
let sent: string[];
let turns: OpenTurns;
const note = (to: string, channel: string, data: object) => {
  const {
    event,
    chatId: _chatId,
    seq: _seq,
    ...rest
  } = data as { event?: { kind: string; data: object } } & Record<string, unknown>;
  // An event is noted by its kind and data, anything else by its channel. `seq` is dropped because
  // it comes from the clock and would differ from run to run.
  sent.push(
    `${to} ${event ? `${event.kind} ${JSON.stringify(event.data)}` : `${channel} ${JSON.stringify(rest)}`}`,
  );
};
beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  turns = new OpenTurns({
    broadcast: (channel, ...[data]) => note("all", channel, data as object),
    send: ({ pageId }, channel, ...[data]) => note(pageId, channel, data as object),
  });
});
afterEach(() => vi.useRealTimers());

const reserve = (token: string, page: Caller) => {
  const state = { is: "waiting" };
  // The error is cut at its first colon, so a withdrawn turn reads `AbortError`, while a message
  // without a colon stays whole.
  turns.reserve({ id: "/p", folder: "/p" }, { chatId: "c", token, prompt: `"${token}"` }, page).then(
    () => (state.is = "admitted"),
    (error: Error) => (state.is = error.message.split(":")[0]),
  );
  return state;
};

it("tells windows of a turn only once it has lasted, and always when the chat is idle again", () => {
  reserve("1", a);
  turns.release("c", "1");
  expect(sent).toEqual(['all chat:generating-changed {"isGenerating":false}']);
  turns.watch(a, "c");
  turns.watch(b, "c");
  sent = [];
  reserve("2", a);
  // 150 ms is past the 100 ms after which a turn is announced. Page `a` also watches, but gets no
  // turn events because it runs the turn itself.
  vi.advanceTimersByTime(150);
  turns.release("c", "2");
  expect(sent).toEqual([
    'all chat:generating-changed {"isGenerating":true}',
    'b turn-start {"source":"desktop","turnId":"2"}',
    'b turn-end {"status":"completed"}',
    'all chat:generating-changed {"isGenerating":false}',
  ]);
});

it("keeps a chat busy from one turn to the next, and shows its queue to each view until the last is gone", async () => {
  turns.watch(b, "c");
  turns.watch(b, "c");
  turns.watchers.remove(b, "c");
  sent = [];
  reserve("1", a);
  const next = reserve("2", a);
  vi.advanceTimersByTime(150);
  sent = [];
  turns.release("c", "1");
  await vi.advanceTimersByTimeAsync(0);
  expect(next.is).toBe("admitted");
  // The queue event comes first, since `release` starts the next turn before it reports the end of
  // the old one. No idle message follows, because turn 2 is already running.
  expect(sent).toEqual(['b queue {"messages":[]}', 'b turn-end {"status":"completed"}']);
  turns.watchers.remove(b, "c");
  reserve("3", a);
  expect(sent).toHaveLength(2);
});

it("takes back what a page waited for when its connection broke, and its turn only when it's gone", async () => {
  const running = reserve("1", a);
  const forgotten = reserve("2", a);
  const other = reserve("3", b);
  turns.withdrawWaiting(a);
  await vi.advanceTimersByTimeAsync(0);
  expect([running.is, forgotten.is, other.is]).toEqual(["admitted", "AbortError", "waiting"]);
  expect(turns.running("c")?.token).toBe("1");
  turns.pageGone(a);
  await vi.advanceTimersByTimeAsync(0);
  expect(other.is).toBe("admitted");
});

it("takes each turn once", async () => {
  const [first, second, third] = [reserve("1", a), reserve("2", a), reserve("2", b)];
  turns.release("c", "1");
  // Page `b`'s turn was refused when it was reserved, because token 2 was still waiting then.
  turns.release("c", "2");
  await vi.advanceTimersByTimeAsync(0);
  expect([first.is, second.is, third.is]).toEqual([
    "admitted",
    "admitted",
    "This turn was reserved already.",
  ]);
  expect(turns.running("c")).toBeNull();
});

it("begins nothing that waits once the user has stopped the chat, until they send it", async () => {
  reserve("running", a);
  const waiting = ["first", "second", "third"].map((token) => reserve(token, a));
  const settled = async () => {
    await vi.advanceTimersByTimeAsync(0);
    return waiting.map(({ is }) => is);
  };
  turns.hold("c");
  turns.release("c", "running");
  expect(await settled()).toEqual(["waiting", "waiting", "waiting"]);

  // This message isn't held and nothing is running, so it starts at once, ahead of the three older
  // ones.
  const written = reserve("written after the stop", a);
  await settled();
  expect(written.is).toBe("admitted");
  turns.release("c", "written after the stop");
  expect(await settled()).toEqual(["waiting", "waiting", "waiting"]);

  expect(turns.moveToHead("c", "second", ["third"])).toBe(true);
  expect(await settled()).toEqual(["waiting", "admitted", "waiting"]);
  turns.release("c", "second");
  expect(await settled()).toEqual(["waiting", "admitted", "admitted"]);
  turns.release("c", "third");
  // "first" was never sent again, so it still waits while the chat is idle.
  expect(turns.running("c")).toBeNull();
});
