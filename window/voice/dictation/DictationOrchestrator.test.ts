// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createBridge, type Transport } from "../../bridge";
import { promptInputStore } from "../../chat";
import { openMicrophone } from "../capture/openMicrophone";
import { useSpeechStatus } from "../speechStatus";
import { DictationOrchestrator } from "./DictationOrchestrator";
import { GLOBAL_DICTATION_OWNER_ID, IDLE, useDictationStore } from "./dictationStore";

vi.mock("../capture/openMicrophone");

let dictation: DictationOrchestrator;
let calls: [channel: string, ...args: unknown[]][];
let answers: Record<string, () => unknown>;
let openMicrophones: number;
let speak: (chunk: string) => void;
let unplug: () => void;
let permission: Promise<void>;
/**
 * Holds one handler per channel. `off` does nothing, so a handler stays until a later registration
 * overwrites it.
 */
const listeners = new Map<string, (event: object, payload: object) => void>();

beforeEach(() => {
  vi.useFakeTimers();
  [calls, openMicrophones, permission] = [[], 0, Promise.resolve()];
  answers = {
    "realtime-start-session": () => ({ success: true }),
    "realtime-commit-audio": () => ({ pending: true }),
  };
  // Records a call before answering it. A channel without an entry in `answers` resolves to
  // undefined.
  const call = async (channel: string, ...args: unknown[]) => {
    calls.push([channel, ...args]);
    return answers[channel]?.();
  };
  const transport = {
    invoke: call,
    send: call,
    sendSync: () => ({}),
    on: listeners.set.bind(listeners),
    off() {},
  };
  Object.assign(
    window,
    createBridge(transport as unknown as Transport, { isDictationWindow: false, isExecutorWindow: false }),
  );
  // Counts a microphone only once `permission` resolves, so that a test can delay or refuse it.
  // `close` subtracts again, so 0 at the end means that none was left open.
  vi.mocked(openMicrophone).mockImplementation(async ({ onChunk, onLost = () => {} }) => {
    await permission;
    openMicrophones++;
    speak = onChunk;
    unplug = onLost;
    return { frequencies: () => new Uint8Array(), isLive: () => true, close: () => void openMicrophones-- };
  });
  useSpeechStatus.setState({ canListen: true });
  type("A", "Note:");
  type("B", "");
  dictation = new DictationOrchestrator();
  dictation.installIpcListeners();
});
afterEach(() => {
  // Has to run while the timers are still fake, since the orchestrator's pending timers belong to
  // them. It also resets the store, which outlives a single test.
  dictation.cancel();
  vi.useRealTimers();
});

/**
 * Runs promise callbacks too, so `pass()` with 0 ms is enough to let the orchestrator go on after
 * an await.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const type = (chat: string, text: string) => promptInputStore.getState().setInput(chat, { text });
const text = (chat: string) => promptInputStore.getState().getInput(chat).text;
const state = useDictationStore.getState;
const sent = (channel: string) => calls.filter(([name]) => name === channel).map(([, ...args]) => args);
/**
 * `session` is an index into the start requests: 0 is the first, -1 the newest, -2 the one before
 * it.
 */
const tell = (channel: string, payload: object, session = -1) =>
  listeners.get(channel)?.(
    {},
    { type: "input", sessionId: sent("realtime-start-session").at(session)?.[0], ...payload },
  );
/**
 * A delta carries the whole text of its session so far, so a later one replaces the earlier one.
 */
const interim = (delta: string) => tell("realtime-transcription-delta", { delta });
const final = (transcript: string, session?: number) =>
  tell("realtime-transcription", { transcript }, session);

/**
 * Doesn't await the claim, which may be waiting for the permission. The default of 1000 ms equals
 * the minimum hold, so a release after it ends the hold at once. After 300 ms, the hold would go
 * on for another 700 ms.
 */
async function hold(chatSessionId = "A", ms = 1000) {
  void dictation.claim({ chatSessionId });
  await pass(ms);
}
async function release() {
  dictation.release();
  await pass();
}

// The commit is answered with `pending: true`, so 20 seconds without a final don't end the wait.
// The microphone is closed on release already.
it("writes behind the chat's text, and waits for a slow recogniser", async () => {
  await hold();
  interim("one");
  interim("one two");
  expect(text("A")).toBe("Note: one two");
  await release();
  await pass(20_000);
  expect([state().isTranscribing, openMicrophones]).toEqual([true, 0]);
  final("one two three");
  expect(text("A")).toBe("Note: one two three");
  expect(state()).toMatchObject({ ...IDLE, voiceFeedback: null });
});

it("puts spaces between words, but none into Chinese or Japanese", async () => {
  for (const [before, transcript, after] of [
    ["東京 大阪", "晴れです。 散歩に 行きましょう。", "東京 大阪晴れです。散歩に行きましょう。"],
    ["使用", "React 和 Vue。", "使用 React 和 Vue。"],
    ["안녕", "하세요 여러분", "안녕 하세요 여러분"],
    ["Note:\n", "one", "Note:\none"],
  ]) {
    // The discard at the end of each round removes the session, so the next round starts from this
    // text and not from the previous dictation.
    type("A", before);
    await hold();
    interim(transcript);
    expect(text("A")).toBe(after);
    dictation.releaseAndDiscardPending();
  }
});

// The key goes up at 300 ms, but the hold lasts until 1000 ms. The chunk at 999 ms is therefore
// taken, and the one after 1000 ms is dropped. Both chunks are buffered until `open()`, and the
// commit must not overtake them.
it("commits after the last chunk, also when the key goes up while the session opens", async () => {
  let open = () => {};
  answers["realtime-start-session"] = () =>
    new Promise((resolve) => {
      open = () => resolve({ success: true });
    });
  await hold("A", 300);
  speak("first");
  await release();
  await pass(699);
  speak("within the minimum hold");
  await pass(1);
  speak("too late");
  open();
  await pass();
  expect(calls.slice(1).map(([channel, , chunk]) => chunk ?? channel)).toEqual([
    "first",
    "within the minimum hold",
    "realtime-commit-audio",
  ]);
});

// With a session that never opens, only the buffer tells whether anything was heard. An empty one
// makes the loss a failure with feedback; one buffered chunk makes it an ordinary release.
it("says so when the microphone is gone before it heard anything", async () => {
  answers["realtime-start-session"] = () => new Promise(() => {});
  await hold();
  unplug();
  expect([state().voiceFeedback, openMicrophones]).toEqual(["No microphone detected", 0]);
  await hold();
  speak("one");
  unplug();
  expect(state().voiceFeedback).toBeNull();
});

// There is no session yet at the release, so the minimum hold doesn't apply and the state is idle
// at once. When the permission comes, the claim finds that its hold is over, closes the microphone
// and starts no session.
it("closes a microphone that opens after the key went up", async () => {
  permission = new Promise((resolve) => setTimeout(resolve, 5000));
  await hold();
  await release();
  expect(state()).toMatchObject(IDLE);
  await pass(5000);
  expect([openMicrophones, sent("realtime-start-session")]).toEqual([0, []]);
});

it("ends a hold whose microphone is unplugged, and keeps its words", async () => {
  await hold();
  vi.mocked(openMicrophone).mock.lastCall?.[0].onLost?.();
  final("so far");
  expect([text("A"), openMicrophones]).toEqual(["Note: so far", 0]);
  expect(state()).toMatchObject(IDLE);
});

// The claim for B ends A's hold, but A's session stays in the map until its final arrives. Only
// the new word " two" is added, behind the typed text, and it doesn't take the composer from B.
it("adds an earlier owner's last words to what was typed there since", async () => {
  await hold("A");
  interim("one");
  await hold("B");
  type("A", "Note: one (typed)");
  final("one two", 0);
  interim("other");
  expect([text("A"), text("B"), state().ownerChatSessionId]).toEqual(["Note: one (typed) two", "other", "B"]);
});

// Both sessions write into the same text, each at its own place, so the final of the second hold
// may arrive first.
it("takes a second hold while the first is still transcribed, and keeps the order of the words", async () => {
  await hold();
  await release();
  await hold();
  interim("three");
  await release();
  final("three four");
  final("one two", 0);
  expect([text("A"), sent("realtime-start-session").length]).toEqual(["Note: one two three four", 2]);

  await hold();
  await release();
  await hold();
  dictation.discardWordsFor("A");
  type("A", "");
  // Index 2 is the third session, which was still waiting at the discard. It is no longer in the
  // map, so its final is ignored.
  final("late", 2);
  expect([text("A"), state().ownerChatSessionId]).toEqual(["", null]);
});

// The release at 300 ms only sets a timer for the remaining 700 ms. The second claim clears it, so
// the hold is still listening 2000 ms later with the same microphone.
it("goes on with a hold whose key is pressed again within its minimum", async () => {
  await hold("A", 300);
  speak("first");
  await release();
  await hold("A", 2000);
  expect([openMicrophones, state().isListening]).toEqual([1, true]);
});

// A final during a chat's hold ends that session and opens another, so "Two" goes behind "One."
// instead of replacing it.
it("goes on behind a final that comes during the hold, and takes none after a discard", async () => {
  await hold();
  final("One.");
  await pass();
  interim("Two");
  await release();
  dictation.releaseAndDiscardPending();
  final("Two and more.");
  expect(text("A")).toBe("Note: One. Two");
});

// The toggle finds the owner without a hold, so it stops waiting instead of releasing. The interim
// text stays, and the later final has no session to go to.
it("gives the composer back from a service that doesn't answer, once asked", async () => {
  await hold();
  interim("so far");
  await release();
  expect(state().ownerChatSessionId).toBe("A");
  dictation.toggle({ chatSessionId: "A" });
  final("so far and more");
  expect(state()).toMatchObject(IDLE);
  expect(text("A")).toBe("Note: so far");
});

it("finishes for a message that is sent while the user dictates, unless its last words get lost", async () => {
  // `end` decides how the wait is over. Until then the chat stays the owner, although nothing is
  // recorded any more.
  const finish = async (end: () => unknown) => {
    await hold();
    interim("so far");
    const finished = dictation.finish("A");
    await pass();
    expect([state().isListening, state().ownerChatSessionId]).toEqual([false, "A"]);
    await end();
    return finished;
  };
  expect(await finish(() => final("so far and more"))).toBe(true);
  expect(text("A")).toBe("Note: so far and more");
  expect(await finish(() => dictation.toggle({ chatSessionId: "A" }))).toBe(false);
  expect(await finish(() => tell("realtime-error", {}))).toBe(false);
  // The service had announced a transcript that never came, so its words count as lost. With
  // `pending: false` below, there was nothing left to lose, and the result is true.
  expect(await finish(() => pass(30_000))).toBe(false);
  await hold();
  await release();
  // Two sessions are waiting here. The newer one fails and the older one gets its final, and a
  // single loss is enough for false.
  expect(
    await finish(() => {
      tell("realtime-error", {});
      final("the first words", -2);
    }),
  ).toBe(false);
  answers["realtime-commit-audio"] = () => ({ pending: false });
  expect(await finish(() => pass(500))).toBe(true);
});

it("finishes for a message also while the user already dictates into another chat", async () => {
  await hold();
  interim("so far");
  // Reads the text as soon as `finish` resolves, which shows that the last words are written
  // before the promise settles.
  const textToSend = dictation.finish("A").then(() => text("A"));
  await hold("B");
  final("so far and more", -2);
  expect(await textToSend).toBe("Note: so far and more");
});

/**
 * Makes the rejected promise only when the test runs, since `beforeEach` replaces `permission` and
 * a rejection without a handler would be reported.
 */
const refusal = (name: string, message: string) => () => {
  permission = Promise.reject(Object.assign(new Error(message), { name }));
};
const answer = (channel: string, result: () => unknown) => () => {
  answers[channel] = result;
};

// Each row has the feedback, a step before the hold and an optional one after the release. Some
// rows fail during the hold already, so the release then finds nothing to end.
it.each<[string, () => unknown, (() => unknown)?]>([
  ["Microphone permission denied", refusal("NotAllowedError", "")],
  ["No microphone detected", refusal("NotFoundError", "No device")],
  ["Failed to initialize audio: Busy", refusal("NotReadableError", "Busy")],
  [
    "Check the speech service and its key in Settings → Voice.",
    answer("realtime-start-session", () => ({ success: false, errorCode: "VOICE_INVALID_KEY" })),
  ],
  [
    "Voice unavailable. Please try again.",
    answer("realtime-commit-audio", () => Promise.reject(new Error("lost"))),
  ],
  [
    "Voice service unavailable. Please try again.",
    () => {},
    () => tell("realtime-error", { errorCode: "VOICE_GATEWAY_REJECTED" }),
  ],
  ["Sorry, didn't catch that", answer("realtime-commit-audio", () => ({ pending: false })), () => pass(500)],
  ["Sorry, didn't catch that", () => {}, () => pass(30_000)],
  ["Sorry, didn't catch that", () => {}, () => final("")],
])("gives the composer back with %j", async (voiceFeedback, before, after) => {
  before();
  await hold();
  await release();
  await after?.();
  expect(state()).toMatchObject({ ...IDLE, voiceFeedback, feedbackChatSessionId: "A" });
  expect([text("A"), openMicrophones]).toEqual(["Note:", 0]);
  await pass(3000);
  expect(state().voiceFeedback).toBeNull();
});

// The second hold starts with an open microphone, so its release after 300 ms takes effect at
// once. The finals of a hold are trimmed and joined with spaces, and sent when its session ends,
// so the second segment may come first. The 45 seconds count from the last release.
it("gives each system-wide hold its own text, and keeps the microphone warm between them", async () => {
  await hold(GLOBAL_DICTATION_OWNER_ID);
  final(" One. ");
  await release();
  await hold(GLOBAL_DICTATION_OWNER_ID, 300);
  await release();
  final("Three.");
  final("Two.", 0);
  const [first, second] = sent("dictation:segment-end").map(
    ([segment]) => (segment as { segmentId: string }).segmentId,
  );
  expect(sent("dictation:live-final").flat()).toEqual([
    { segmentId: second, transcript: "Three." },
    { segmentId: first, transcript: "One. Two." },
  ]);
  await pass(44_999);
  expect(openMicrophones).toBe(1);
  await pass(1);
  expect(openMicrophones).toBe(0);
});

it("records a system-wide hold to its end when its session fails", async () => {
  await hold(GLOBAL_DICTATION_OWNER_ID);
  tell("realtime-error", { error: "down" });
  // The bytes 00 80 are the little-endian sample -32768. Its absolute value, 32768, doesn't fit
  // into 16 bits, so the peak has to be kept as a plain number.
  speak(btoa("\x00\x80"));
  await release();
  expect(sent("dictation:segment-chunk")).toHaveLength(1);
  expect(sent("dictation:segment-end").flat()).toMatchObject([{ peak: 32768, durationMs: 1000 }]);
  expect(state()).toMatchObject(IDLE);
});

// The loss after 300 ms releases the hold, which still has 700 ms to go. The second press would
// normally continue it, but a microphone that isn't live is closed and replaced. The count is 1
// because `lost` was never counted.
it("opens another microphone for a key that is pressed again when the first one is lost", async () => {
  const lost = { frequencies: () => new Uint8Array(), isLive: () => false, close: vi.fn() };
  vi.mocked(openMicrophone).mockResolvedValueOnce(lost);
  await hold("A", 300);
  vi.mocked(openMicrophone).mock.lastCall?.[0].onLost?.();
  await hold();
  expect(lost.close).toHaveBeenCalled();
  expect(openMicrophones).toBe(1);
});
