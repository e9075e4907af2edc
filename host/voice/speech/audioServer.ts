// The two requests of OpenAI's audio protocol. Local speech servers use this protocol too.
import { hostText, type SpeakRequest, VoiceErrorCode } from "../../../contract";
import { callFailure } from "../../models/callFailure";
import type { Checked } from "../../models/localServers";
import { providerFetch } from "../../models/providerFetch";
import type { AudioServer } from "./chooseService";

const ANSWER_LIMIT_MS = 25_000;
/** A failed request to a speech service. The message contains the server's own words, but never the user's key. */
export class SpeechError extends Error {
  constructor(
    message: string,
    readonly code: VoiceErrorCode,
    readonly isTimeout = false,
  ) {
    super(message);
  }
}

export async function askForText(
  server: Checked<AudioServer>,
  wav: Buffer,
  signal: AbortSignal,
): Promise<string> {
  const form = new FormData();
  form.set("model", server.model);
  form.set("file", new Blob([new Uint8Array(wav)], { type: "audio/wav" }), "audio.wav");
  const answer = (await post(server, "transcriptions", new Response(form), signal)).toString();
  try {
    const { text } = JSON.parse(answer);
    if (typeof text === "string") return text;
  } catch {}
  // Some servers answer errors with the status 200. At a wrong address, the answer may be a web page.
  const words = callFailure({ message: answer }, server.key).message.slice(0, 200);
  throw new SpeechError(hostText("speechWithoutText", { words }), VoiceErrorCode.GATEWAY_REJECTED);
}

export function askForAudio(
  server: Checked<AudioServer>,
  speech: SpeakRequest,
  signal: AbortSignal,
): Promise<Buffer> {
  const { text: input, ...manner } = speech;
  // Asks for a WAV file, since it contains its sample rate. Raw audio doesn't.
  const body = Response.json({ model: server.model, input, ...manner, response_format: "wav" });
  return post(server, "speech", body, signal);
}

async function post(
  server: Checked<AudioServer>,
  path: "transcriptions" | "speech",
  content: Response,
  signal: AbortSignal,
): Promise<Buffer> {
  const stop = new AbortController();
  const abort = () => stop.abort();
  const timer = setTimeout(abort, ANSWER_LIMIT_MS);
  signal.addEventListener("abort", abort);
  try {
    signal.throwIfAborted();
    const response = await providerFetch(`${server.base}/audio/${path}`, {
      method: "POST",
      headers: { ...Object.fromEntries(content.headers), authorization: `Bearer ${server.key}` },
      body: new Uint8Array(await content.arrayBuffer()),
      signal: stop.signal,
    });
    const answer = Buffer.from(await response.arrayBuffer());
    if (response.ok) return answer;
    const { status, statusText } = response;
    throw { statusCode: status, responseBody: answer.toString(), message: `${status} ${statusText}` };
  } catch (error) {
    signal.throwIfAborted();
    if (stop.signal.aborted)
      throw new SpeechError(hostText("speechSilent"), VoiceErrorCode.GATEWAY_REJECTED, true);
    const { message, details } = callFailure(error, server.key);
    const isKeyRefused = details.status === 401 || details.status === 403;
    throw new SpeechError(
      message,
      isKeyRefused ? VoiceErrorCode.INVALID_KEY : VoiceErrorCode.GATEWAY_REJECTED,
    );
  } finally {
    clearTimeout(timer);
    signal.removeEventListener("abort", abort);
  }
}
