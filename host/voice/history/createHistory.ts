import { setTimeout as wait } from "node:timers/promises";
import { closeGaps, type DictationNotice, hostText, SPEECH_SAMPLE_RATE } from "../../../contract";
import { createPause } from "../../async/createPause";
import type { Caller, MessageHandlers, RequestHandlers } from "../../channels";
import type { Windows } from "../../windows/windows";
import { startTranscription } from "../sessions/transcription";
import type { Speech } from "../speech/createSpeech";
import { bytesOfPcm, decodeChunk, loudMs, MIN_SPEECH_MS, slices } from "../speech/pcm";
import { type Entry, type HistoryStore, isFinished, isSegmentId, openHistoryStore } from "./historyStore";
import { createTypingOrder } from "./typingOrder";

/**
 * A hidden page of Vantre records what the user dictates. It gets a transcription while they speak, and sends the final
 * text at the end. If that text doesn't arrive within this time, the host transcribes the stored audio itself.
 */
const FINAL_GRACE_MS = 1000;

export interface HistoryServices {
  folder: string;
  speech: Pick<Speech, "transcribe">;
  windows: Pick<Windows, "broadcast" | "onPageGone">;
  endOfSession(page: Caller): Promise<unknown> | undefined;
  type(text: string, deadline: AbortSignal): Promise<void>;
  notify(notice: DictationNotice): void;
  reportFailure(what: string): void;
  retryWaitsMs?: readonly number[];
}

/**
 * The user can dictate into other programs while holding a shortcut. Each such dictation is called a "hold". This
 * stores the audio and the text of all holds, so that a failed transcription can be repeated later.
 */
export function createHistory(services: HistoryServices) {
  const { speech, windows, notify, reportFailure, retryWaitsMs = [1000, 4000] } = services;
  const opened = openHistoryStore(
    services.folder,
    () => windows.broadcast("dictation:history-changed"),
    reportFailure,
  );
  /** the holds whose text may still come from the page that records them */
  const live = new Map<string, { pageId: string; loudMs: number }>();
  /**
   * For each hold, a function that types the hold's text into the program in front. It's set when the user releases the
   * shortcut.
   */
  const typists = new Map<string, (text: string) => boolean>();
  /** the holds that weren't finished when the program last ended */
  const fromLastRun = new Set<string>();
  const takePlace = createTypingOrder(services.type);
  let lastStep: Promise<unknown> = opened;
  let worker = Promise.resolve();

  function inOrder<Result>(step: (store: HistoryStore) => Result | Promise<Result>): Promise<Result> {
    const result = lastStep.then(() => opened).then(step);
    lastStep = result.catch(() => {});
    return result;
  }
  const report = (error: Error) => reportFailure(hostText("dictationNotStored", { reason: error.message }));
  const withEntry = (id: string, step: (store: HistoryStore, entry: Entry) => unknown): Promise<unknown> =>
    inOrder((store) => {
      const entry = store.get(id);
      return entry && step(store, entry);
    }).catch(report);

  /** Ends a hold and types its text. Returns false if it's too late for that. */
  function close(id: string, text: string): boolean {
    const isInTime = typists.get(id)?.(text) ?? false;
    typists.delete(id);
    live.delete(id);
    return isInTime;
  }

  async function finish(store: HistoryStore, entry: Entry, heard: string): Promise<void> {
    const transcript = closeGaps(heard);
    // If the disk is full, the text is still typed.
    await store.update(entry, { status: transcript ? "done" : "silent", transcript }).catch(report);
    if (!close(entry.id, transcript) && transcript) notify(fromLastRun.has(entry.id) ? "recovered" : "late");
  }

  /** Lets the host transcribe a hold's stored audio, after the holds that are already waiting for this. */
  async function enqueue(store: HistoryStore, entry: Entry): Promise<void> {
    live.delete(entry.id);
    const durationMs = entry.durationMs || (await store.audioMs(entry));
    await store.update(entry, { status: "queued", durationMs }).catch(report);
    worker = worker.then(() => transcribeFromDisk(store, entry));
  }

  async function transcribeFromDisk(store: HistoryStore, { id }: Entry): Promise<void> {
    // If the page has sent its final text meanwhile, the transcript made here is dropped.
    const unlessFinished = (step: (entry: Entry) => unknown) =>
      withEntry(id, (_, entry) => isFinished(entry) || step(entry));
    await unlessFinished((entry) => store.update(entry, { status: "transcribing" }));
    const entry = store.get(id);
    if (!entry || isFinished(entry)) return;
    try {
      const transcription = startTranscription({
        speech,
        signal: new AbortController().signal,
        retryWaitsMs,
      });
      transcription.result.catch(() => {});
      const pause = createPause();
      for (const second of slices(await store.readAudio(entry), SPEECH_SAMPLE_RATE)) {
        transcription.add(second);
        await pause();
      }
      transcription.end();
      const transcript = await transcription.result;
      await unlessFinished(() => finish(store, entry, transcript));
    } catch {
      await unlessFinished(() => {
        close(id, "");
        notify("failed");
        return store.update(entry, { status: "failed" });
      });
    }
  }

  /** Call this when the page won't send a hold's text any more. The host then transcribes the stored audio itself. */
  const giveUpOnPage = (id: string) => withEntry(id, (store, entry) => live.has(id) && enqueue(store, entry));

  windows.onPageGone(({ pageId }) => {
    for (const [id, hold] of live) if (hold.pageId === pageId) void giveUpOnPage(id);
  });
  inOrder(async (store) => {
    for (const entry of store.all().filter((entry) => !isFinished(entry))) {
      fromLastRun.add(entry.id);
      await enqueue(store, entry);
    }
  }).catch(report);

  const messages = {
    "dictation:segment-begin": ({ pageId }, { segmentId: id, startedAt }) => {
      if (!isSegmentId(id) || live.has(id)) return;
      live.set(id, { pageId, loudMs: 0 });
      inOrder(async (store) => {
        if (store.get(id)) close(id, "");
        else await store.add({ id, startedAt: String(startedAt), durationMs: 0, status: "recording" });
      }).catch(report);
    },
    "dictation:segment-chunk": (_page, { segmentId, base64Pcm }) => {
      const hold = live.get(segmentId);
      if (!hold) return;
      const pcm = decodeChunk(base64Pcm);
      hold.loudMs += loudMs(pcm);
      void withEntry(segmentId, (store, entry) => store.appendAudio(entry, bytesOfPcm(pcm)));
    },
    "dictation:segment-end": (page, { segmentId: id, durationMs }) => {
      const hold = live.get(id);
      if (!hold || typists.has(id)) return;
      const isSilent = hold.loudMs < MIN_SPEECH_MS;
      if (isSilent) live.delete(id);
      else typists.set(id, takePlace());
      void withEntry(
        id,
        (store, entry) =>
          isFinished(entry) ||
          store.update(entry, {
            durationMs: Number(durationMs) || 0,
            status: isSilent ? "silent" : "transcribing",
          }),
      );
      const sessionOver = services
        .endOfSession(page)
        ?.then(() => wait(FINAL_GRACE_MS, undefined, { ref: false }));
      void Promise.resolve(sessionOver).then(() => giveUpOnPage(id));
    },
    "dictation:live-final": (_page, { segmentId, transcript }) =>
      void withEntry(
        segmentId,
        (store, entry) => entry.transcript || finish(store, entry, transcript.trim()),
      ),
    "dictation:segment-discard": (_page, { segmentId }) => {
      close(segmentId, "");
      void withEntry(segmentId, (store, entry) => store.remove([entry]));
    },
  } satisfies Partial<MessageHandlers>;

  const requests = {
    "dictation:history-list": () => inOrder((store) => store.list()),
    "dictation:history-retranscribe": (_page, id) =>
      inOrder(async (store) => {
        const entry = store.get(id);
        if (entry?.status !== "failed") return { success: false };
        await enqueue(store, entry);
        return { success: true };
      }),
    "dictation:history-delete": (_page, ids) =>
      inOrder(async (store) => {
        if (!Array.isArray(ids ?? [])) throw new Error("The ids are no list");
        const meant = store.all().filter(({ id }) => !ids || ids.includes(id));
        const gone = meant.filter(isFinished);
        if (gone.length > 0) await store.remove(gone);
        return { ok: true, deleted: gone.length, kept: meant.length - gone.length };
      }).catch((error: Error) => ({ ok: false, deleted: 0, kept: 0, error: error.message })),
  } satisfies Partial<RequestHandlers>;

  return { requests, messages, /** resolves when all changes are stored */ settled: () => lastStep };
}
