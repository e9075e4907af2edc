import { randomUUID } from "node:crypto";
import { SPEECH_SAMPLE_RATE } from "../../../contract";
import type { Caller, RequestHandlers } from "../../channels";
import type { Windows } from "../../windows/windows";
import type { Speech } from "./createSpeech";
import { bytesOfPcm, type Pcm, slices, tone } from "./pcm";

export function speechChannels({ speech, windows }: { speech: Speech; windows: Windows }) {
  /** the last request of each page (one loaded window of Vantre) to speak a text, by the page's id */
  const speaking = new Map<string, AbortController>();
  const cancel = ({ pageId }: Caller) => {
    speaking.get(pageId)?.abort();
    speaking.delete(pageId);
  };
  windows.onPageGone(cancel);
  speech.onChange((status) => windows.broadcast("speech:status-changed", status));

  function play(page: Caller, eventId: string, pcm: Pcm): void {
    windows.send(page, "tts:session-ready", { outputSampleRateHz: SPEECH_SAMPLE_RATE });
    for (const second of slices(pcm, SPEECH_SAMPLE_RATE))
      windows.send(page, "tts:audio-chunk", { eventId, audio: bytesOfPcm(second).toString("base64") });
    windows.send(page, "tts:audio-done", { eventId });
  }

  const requests = {
    "speech:status": () => speech.status(),
    "speech:test-listening": () =>
      speech.transcribe(tone(500), new AbortController().signal).then(
        () => ({ ok: true }),
        (error: Error) => ({ ok: false, error: error.message }),
      ),
    // Returns errors instead of sending the event "tts:error". That event doesn't say to which request it belongs, so a
    // late one could end the next request.
    "tts:speak": async (page, { text, voice, instructions, speed }) => {
      cancel(page);
      const request = new AbortController();
      speaking.set(page.pageId, request);
      const eventId = randomUUID();
      let pcm: Pcm = new Int16Array();
      try {
        pcm = await speech.synthesise(text, voice, request.signal, {
          instructions: instructions ?? undefined,
          speed: speed ?? undefined,
        });
      } catch (error) {
        if (!request.signal.aborted) return { ok: false, error: (error as Error).message };
      }
      // The answer tells the window the `eventId`. The audio must come after it, since the window only plays audio
      // whose `eventId` it knows.
      setImmediate(() => play(page, eventId, request.signal.aborted ? new Int16Array() : pcm));
      return { ok: true, eventId };
    },
    "tts:cancel": cancel,
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
