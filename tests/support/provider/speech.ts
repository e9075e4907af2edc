/*
 * Plays a server for speech recognition and synthesis. `serve` passes a request to `answerTo`,
 * which checks the key and the fields, records what it accepts and returns a text, a WAV file or a
 * mishap; `serve` then makes the response that fits this result. Tests steer it through the shared
 * `speech` object: they queue answers for recordings, or replace `recognise` and `voice`, which
 * are looked up anew for each request.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { tone } from "../../../host/voice/speech/pcm";
import { readWav, writeWav } from "../../../host/voice/speech/wav";

export interface SeenRecording {
  host: string;
  key: string;
  model: string;
  wav: Buffer;
  seconds: number;
}

interface SeenSpeech {
  host: string;
  key: string;
  model: string;
  input: string;
  voice: string;
  instructions?: string;
  speed?: number;
}

/** A refusal, or a connection that breaks off. */
export type Mishap = { status: number; message: string } | { breaksOff: true };
export type Heard = string | Mishap;

/** The provider's two audio routes. An answer that is a promise keeps its request waiting. */
export interface ScriptedSpeech {
  recordings: SeenRecording[];
  spoken: SeenSpeech[];
  /** what real servers would refuse */
  problems: string[];
  /** answers the next recordings, one each */
  hear(...answers: (Heard | Promise<Heard>)[]): void;
  /** answers recordings while nothing is queued */
  recognise(recording: SeenRecording): Heard | Promise<Heard>;
  /** answers with a WAV file; by default a tone of 20 ms for each character, at 22,050 Hz */
  voice(speech: SeenSpeech): Buffer | Mishap | Promise<Buffer | Mishap>;
}

export function createScriptedSpeech(acceptsKey: (key: string, host: string) => boolean) {
  const queue: (Heard | Promise<Heard>)[] = [];
  const speech: ScriptedSpeech = {
    recordings: [],
    spoken: [],
    problems: [],
    hear: (...answers) => void queue.push(...answers),
    recognise: () => "Hello there.",
    voice({ input }) {
      const wav = writeWav(tone(20 * input.length, 220, 22_050), 22_050);
      // as servers send it that don't know the length beforehand
      wav.writeUInt32LE(0xffffffff, 40);
      return wav;
    },
  };
  // Besides answering 400, this notes the problem, which the provider's `problems()` reports. A
  // wrong key or a mishap from a test isn't noted.
  const refuse = (message: string): Mishap => {
    speech.problems.push(message);
    return { status: 400, message };
  };

  async function answerTo({ url, headers }: IncomingMessage, body: Buffer): Promise<Heard | Buffer> {
    const asker = { host: headers.host ?? "", key: headers.authorization?.replace(/^Bearer /, "") ?? "" };
    if (!acceptsKey(asker.key, asker.host))
      return { status: 401, message: `Incorrect API key: ${asker.key}` };
    if (url?.endsWith("/speech")) {
      const { response_format, ...asked } = JSON.parse(body.toString());
      if (!asked.model || !asked.voice || asked.voice === "jess") return refuse("unknown model or voice");
      if (!asked.input?.trim() || asked.input.length > 4096) return refuse("input: 1 to 4096 characters");
      // An absent field is fine, a null isn't. Model, voice and input were tested above, so this
      // catches optional ones such as `speed`.
      if (Object.values(asked).includes(null)) return refuse("a field is null");
      if (response_format !== "wav") return refuse("this server speaks WAV only");
      const seen = { ...asker, ...asked };
      speech.spoken.push(seen);
      return speech.voice(seen);
    }
    const type = { "content-type": headers["content-type"] ?? "" };
    // Response serves as the multipart parser here. It needs the original content type, which
    // holds the boundary between the fields.
    const form = await new Response(new Uint8Array(body), { headers: type }).formData();
    const [file, model] = [form.get("file"), form.get("model")];
    if (!(file instanceof File) || !file.name.endsWith(".wav") || !model)
      return refuse("file and model are required");
    const wav = Buffer.from(await file.arrayBuffer());
    const { pcm, rate } = readWav(wav);
    const seconds = pcm.length / rate;
    if (rate !== 16_000) return refuse("the WAV file must be 16 kHz");
    // At 16 kHz, 1600 samples are exactly 0.1 seconds and still pass.
    if (seconds < 0.1 || wav.length > 25_000_000) return refuse("the audio is too short or too large");
    const seen = { ...asker, model: String(model), wav, seconds };
    speech.recordings.push(seen);
    // The recording is stored before its answer is known, so a test can see it while a queued
    // promise is pending. An empty string in the queue is an answer too, as ?? skips only null and
    // undefined.
    return queue.shift() ?? speech.recognise(seen);
  }

  async function serve(request: IncomingMessage, body: Buffer, response: ServerResponse): Promise<void> {
    // Broken JSON, an unreadable form or a rejected promise ends here as a noted 400; otherwise
    // the request would stay without a response.
    const answer = await answerTo(request, body).catch((error) => refuse(String(error)));
    const json = (status: number, content: object) =>
      void response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(content));
    // Strings have to be sorted out first, because `in` throws on them.
    if (typeof answer === "string") return json(200, { text: answer });
    if (Buffer.isBuffer(answer))
      return void response.writeHead(200, { "content-type": "audio/wav" }).end(answer);
    if ("status" in answer) return json(answer.status, { error: { message: answer.message } });
    // The client gets a 200 and the start of a JSON body, then loses the connection. Waiting for
    // the callback lets the brace be written before that.
    response.writeHead(200).write("{", () => response.destroy());
  }

  return { speech, serve, fits: (path: string) => /\/v1\/audio\/(transcriptions|speech)$/.test(path) };
}
