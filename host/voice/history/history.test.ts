/*
 * Drives `createHistory` through its handlers as a page would, with a real folder but with faked
 * transcription, typing and notices. `open` starts a history on the folder, `record` begins a
 * hold, and `hold` also releases it. The message handlers return before their work is stored, so
 * the tests wait with `settled`, a list request or polling. `session` decides whether and when the
 * host stops waiting for the page's text.
 */
import { randomUUID } from "node:crypto";
import { readdir, stat } from "node:fs/promises";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DictationNotice } from "../../../contract";
import { makeFolder } from "../../../tests/support/vantre";
import type { Page } from "../../windows/windows";
import { bytesOfPcm, type Pcm, tone } from "../speech/pcm";
import { createHistory } from "./createHistory";

const page: Page = { windowId: "dictation", pageId: "page", role: "dictation" };
/**
 * As a session, this keeps the host from transcribing released holds itself, so their text can
 * only come from `final`.
 */
const NEVER = new Promise<never>(() => {});
const transcribe = vi.fn<() => Promise<string>>();
let folder: Awaited<ReturnType<typeof makeFolder>>;
let history: ReturnType<typeof createHistory>;
let typed: string[];
let notices: DictationNotice[];
let session: Promise<unknown> | undefined;
let pageGone: (page: Page) => void;

/**
 * A second call on the same folder acts as a restart of the program: it reads what the first
 * history has stored.
 */
function open() {
  history = createHistory({
    folder: folder.path,
    speech: { transcribe },
    windows: {
      broadcast: () => {},
      onPageGone: (listener) => {
        pageGone = listener;
        return () => {};
      },
    },
    endOfSession: () => session,
    type: async (text) => void typed.push(text),
    notify: (notice) => notices.push(notice),
    reportFailure: expect.unreachable,
    retryWaitsMs: [0, 0],
  });
}

beforeEach(async () => {
  folder = await makeFolder();
  [typed, notices, session] = [[], [], NEVER];
  transcribe.mockReset().mockResolvedValue("From the disk.");
  open();
});
afterEach(async () => {
  vi.useRealTimers();
  // Changes still waiting would otherwise write into the folder while it's being removed.
  await history.settled();
  await folder.remove();
});

function record(pcm: Pcm = tone(1000), segmentId = `seg_${randomUUID()}`): string {
  history.messages["dictation:segment-begin"](page, { segmentId, startedAt: new Date().toISOString() });
  history.messages["dictation:segment-chunk"](page, {
    segmentId,
    base64Pcm: bytesOfPcm(pcm).toString("base64"),
  });
  return segmentId;
}
function hold(pcm?: Pcm): string {
  const segmentId = record(pcm);
  history.messages["dictation:segment-end"](page, { segmentId, durationMs: 1000, peak: 1 });
  return segmentId;
}
const final = (segmentId: string, transcript: string) =>
  history.messages["dictation:live-final"](page, { segmentId, transcript });
/**
 * The request queues behind the changes already asked for, so the list shows their results without
 * a separate wait.
 */
const list = () => history.requests["dictation:history-list"]();
const statuses = async () => (await list()).map(({ status }) => status);
const audioFiles = async () => (await readdir(folder.path)).filter((name) => name.endsWith(".pcm"));

it("types each text once, in the order of the holds, and keeps no audio of them", async () => {
  const [first, , second] = [hold(), hold(new Int16Array(24_000)), hold()];
  history.messages["dictation:segment-discard"](page, { segmentId: record() });
  // The later hold gets its text first, yet has to be typed last. The line break and the space
  // between the Japanese sentences disappear.
  final(second, "二番。\n 終わり。");
  final(first, "First.");
  // The entry has a transcript by now, so the repeated message is ignored.
  final(first, "First.");
  expect(await statuses()).toEqual(["done", "silent", "done"]);
  await expect.poll(() => typed).toEqual(["First.", "二番。終わり。"]);
  expect([await audioFiles(), notices, transcribe.mock.calls]).toEqual([[], [], []]);
});

it("transcribes a hold from the disk when its session ended without a text", async () => {
  session = Promise.resolve();
  hold();
  await expect.poll(() => typed).toEqual(["From the disk."]);
});

it("keeps the audio after three failures, and doesn't type what a retry brings", async () => {
  // Without a session there's no grace period, so the host turns to the stored audio at once.
  session = undefined;
  transcribe.mockRejectedValue(new Error("down"));
  const id = hold();
  await expect.poll(statuses).toEqual(["failed"]);
  // One attempt, and one more for each of the two waits in `retryWaitsMs`.
  expect(transcribe).toHaveBeenCalledTimes(3);
  const { size, mode } = await stat((await list())[0].audioPath ?? "");
  // One second of audio is 24,000 samples of two bytes each. Only the owner may read or write the
  // file.
  expect([size, mode & 0o777]).toEqual([48_000, 0o600]);

  transcribe.mockResolvedValue("At last.");
  // The failure has used up the hold's place in the typing order, so the new text is stored and
  // reported as late.
  await history.requests["dictation:history-retranscribe"](page, id);
  await expect.poll(list).toMatchObject([{ status: "done", transcript: "At last." }]);
  expect([typed, notices]).toEqual([[], ["failed", "late"]]);
});

it("types no text after 30 s, and doesn't let it hold up the next", async () => {
  // Only these two are faked, so that file access and promises go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const slow = hold();
  vi.advanceTimersByTime(20_000);
  final(hold(), "Quick.");
  await history.settled();
  // The slow hold is now 30.001 s old and loses its place, while the quick one is only about 10 s
  // old and can be typed.
  await vi.advanceTimersByTimeAsync(10_001);
  final(slow, "Slow.");
  await history.settled();
  expect([typed, notices]).toEqual([["Quick."], ["late"]]);
});

// The shortcut is never released here, so there's no place in the typing order. A new history
// finds the entry unfinished in the stored list, which makes the notice "recovered" instead of
// "late".
it.each([
  ["its page", () => pageGone(page), "late"],
  ["the host", open, "recovered"],
])("recovers a hold during which %s went, without typing it", async (_, breakOff, notice) => {
  record(tone(1500));
  await history.settled();
  breakOff();
  await expect.poll(list).toMatchObject([{ status: "done", transcript: "From the disk.", durationMs: 1500 }]);
  expect([typed, notices]).toEqual([[], [notice]]);
});

it("deletes only finished entries that it knows, and none for an empty list", async () => {
  const [first, second, running] = [hold(), hold(), record()];
  record(tone(100), "../elsewhere");
  final(first, "One.");
  final(second, "Two.");
  const remove = (ids?: string[]) => history.requests["dictation:history-delete"](page, ids);
  // An empty list means no entries, while a missing list means all of them.
  expect(await remove([])).toEqual({ ok: true, deleted: 0, kept: 0 });
  expect(await remove([first, "history"])).toEqual({ ok: true, deleted: 1, kept: 0 });
  expect(await remove()).toEqual({ ok: true, deleted: 1, kept: 1 });
  expect(await audioFiles()).toEqual([`${running}.pcm`]);
});

it("keeps a text whatever a faulty page sends", async () => {
  const segmentId = hold();
  final(segmentId, "Kept.");
  await history.settled();
  record(tone(100), segmentId);
  history.messages["dictation:segment-end"](page, { segmentId, durationMs: 1, peak: 1 });
  const other = record(new Int16Array());
  history.messages["dictation:segment-chunk"](page, {
    segmentId: other,
    base64Pcm: { length: 1e6 } as never,
  });
  // An empty string is falsy, so without the check for an array it would count as a missing list
  // and delete all finished entries.
  expect(await history.requests["dictation:history-delete"](page, "" as never)).toMatchObject({ ok: false });
  const [kept, { audioPath = "" }] = await list();
  expect(kept).toMatchObject({ status: "done", transcript: "Kept.", durationMs: 1000 });
  expect((await stat(audioPath)).size).toBe(0);
});

it("keeps the newest hundred", async () => {
  // Holds without sound become silent, and so finished, before the next one is added. The 101st
  // pushes out the first, and the 102nd the second.
  const ids = Array.from({ length: 102 }, () => hold(new Int16Array()));
  expect((await list()).map(({ id }) => id)).toEqual(ids.slice(2));
});
