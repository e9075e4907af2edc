/*
 * Tests `createSpeech` with real settings and a real vault, while a scripted provider stands in
 * for the servers. For each of these tests, folder, provider and OpenAI key are set up anew, and
 * afterwards the provider must have noted no problems. Some tests change settings midway, since
 * each call chooses its service again. The tests at the end need none of this and check WAV
 * reading, resampling and the cutting of recordings with computed samples.
 */
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { needsProgram } from "../../../tests/support/programs";
import { type ScriptedProvider, startProvider } from "../../../tests/support/provider";
import { makeFolder } from "../../../tests/support/vantre";
import { createLocalServers } from "../../models/localServers";
import { openModelNotes } from "../../models/openModelNotes";
import { openSettings, type Settings } from "../../settings/openSettings";
import { openVault, type Vault } from "../../settings/openVault";
import { createPieceCutter } from "../sessions/pieceCutter";
import { createSpeech, type Speech } from "./createSpeech";
import { bytesOfPcm, durationMs, joinPcm, levelOf, type Pcm, resample, slices, tone } from "./pcm";
import { readWav, writeWav } from "./wav";

/**
 * Silence at 24 samples per millisecond, which fits `tone` only while `SPEECH_SAMPLE_RATE` is
 * 24,000.
 */
const quiet = (ms: number) => new Int16Array(ms * 24);
const { signal } = new AbortController();

describe("the speech services", () => {
  let folder: Awaited<ReturnType<typeof makeFolder>>;
  let provider: ScriptedProvider;
  let settings: Settings;
  let vault: Vault;
  let speech: Speech;

  beforeEach(async () => {
    [folder, provider] = await Promise.all([makeFolder(), startProvider()]);
    vi.stubEnv("VANTRE_PROVIDER_HOSTS", provider.env.VANTRE_PROVIDER_HOSTS);
    settings = await openSettings(join(folder.path, "settings.json"), () => {});
    vault = await openVault(join(folder.path, "keys"));
    const notes = openModelNotes(join(folder.path, "models.json"), () => {});
    speech = createSpeech(settings, vault, createLocalServers(notes));
    await vault.setProviderKey("2", "openai-key");
  });
  afterEach(async () => {
    vi.unstubAllEnvs();
    await Promise.all([provider.stop(), folder.remove()]);
    expect(provider.problems()).toEqual([]);
  });

  it("sends speech without its quiet ends, and never silence", async () => {
    // The tone fills 5 frames of 20 ms. That's 100 ms, less than `MIN_SPEECH_MS`, so no server is
    // asked and the list of recordings below has a single entry.
    expect(await speech.transcribe(joinPcm([quiet(2000), tone(100), quiet(2000)]), signal)).toBe("");
    provider.speech.hear(" Open the\n file. [BLANK_AUDIO]");
    expect(await speech.transcribe(joinPcm([quiet(2000), tone(1000), quiet(2000)]), signal)).toBe(
      "Open the file.",
    );
    // The 1.6 seconds are 1000 ms of tone with a margin of 300 ms kept on each side.
    expect(provider.speech.recordings).toMatchObject([
      { host: "api.openai.com", key: "openai-key", model: "whisper-1", seconds: 1.6 },
    ]);
  });

  // In each case `chooseService` must return null for "listen". The first two make `worksLocally`
  // true, and the system's voice can't listen. The last two are explicit choices, which don't fall
  // back to OpenAI: an unknown id finds no provider, and an empty address is still a string.
  it.each([
    ["the default model is the local one", { selectedModelPreset: { providerId: "4" } }],
    [
      "the default model is on a server of this machine",
      {
        selectedModelPreset: { providerId: "mine" },
        customProviders: [{ id: "mine", apiEndpoint: "http://127.0.0.1:9", models: [] }],
      },
    ],
    ["the chosen provider is gone", { speechConfig: { listen: { providerId: "gone" } } }],
    ["the chosen address is still empty", { speechConfig: { listen: { address: "" } } }],
  ])("sends nothing to OpenAI when %s", async (_, stored) => {
    for (const [key, value] of Object.entries(stored)) await settings.set(key, value);
    expect(speech.status().canListen).toBe(false);
    await expect(speech.transcribe(tone(500), signal)).rejects.toMatchObject({ code: "VOICE_INVALID_KEY" });
    expect(provider.speech.recordings).toEqual([]);
  });

  it("gives an address's key to that server only, and to no window", async () => {
    await settings.set("speechConfig", {
      listen: { address: "https://ears.example/v1/audio/transcriptions" },
    });
    // The key is stored under a name made of the server's origin. After the address changes below,
    // the lookup uses another name and finds nothing, hence the empty second key.
    await vault.setServiceKey(speech.status().listen?.keyName ?? "", "ears-key");
    await speech.transcribe(tone(500), signal);
    expect(JSON.stringify(speech.status())).not.toMatch(/ears-key|openai-key/);
    await settings.set("speechConfig", { listen: { address: provider.address } });
    await speech.transcribe(tone(500), signal);
    expect(provider.speech.recordings.map(({ key }) => key)).toEqual(["ears-key", ""]);
  });

  it("tells a refusal in the server's words, without the key", async () => {
    await vault.setProviderKey("2", "wrong-key");
    await expect(speech.transcribe(tone(500), signal)).rejects.toMatchObject({
      code: "VOICE_INVALID_KEY",
      message: "Incorrect API key: …",
    });
  });

  it("speaks at 24 kHz whatever the server's rate, in the voice that the settings name", async () => {
    // `durationMs` counts at 24 kHz, so audio left at another rate would give a length other than
    // 200 ms.
    expect(durationMs((await speech.synthesise("Ten signs.", "jess", signal)).length)).toBe(200);
    await settings.set("speechConfig", { speak: { address: provider.address, voice: "af_sky" } });
    await speech.synthesise("Hello", "nova", signal);
    // No voice is set at first, so "jess" becomes "alloy". Then the voice in the settings wins
    // over the requested "nova".
    expect(provider.speech.spoken.map(({ voice }) => voice)).toEqual(["alloy", "af_sky"]);
    provider.speech.voice = () => Buffer.from("ID3 an MP3 file");
    await expect(speech.synthesise("Hello", "nova", signal)).rejects.toThrow("no WAV");
  });

  describe.runIf(process.platform === "linux")("without a server", () => {
    needsProgram("espeak-ng");
    it("has the system's voice say a text that looks like an option", async () => {
      await vault.setProviderKey("2", "");
      expect(levelOf(await speech.synthesise("--version", undefined, signal))).toBeGreaterThan(0.01);
    });
    it("speaks the language of the text or else of the interface, or isn't offered", async () => {
      await vault.setProviderKey("2", "");
      const say = async (text = "Sonne") => bytesOfPcm(await speech.synthesise(text, undefined, signal));
      const sentence = "Die Sonne scheint, und das ist gut.";
      // "Sonne" is in no list of common words, so the interface's language decides. The sentence
      // has four German ones (die, und, das, ist), enough to outweigh the interface's language.
      const [english, german] = [await say(), await say(sentence)];
      await settings.set("preferences", { language: "de" });
      expect((await say()).equals(english)).toBe(false);
      expect((await say(sentence)).equals(german)).toBe(true);
      await expect(say("ありがとう")).rejects.toThrow("can't say");
      await settings.set("preferences", { language: "ja" });
      expect(speech.status().canSpeak).toBe(false);
    });
  });
});

it("reads a WAV file with two channels and other chunks before its data", () => {
  const file = writeWav(Int16Array.of(100, 300, -100, -300), 44_100);
  // Two channels turn the four samples into two pairs, whose averages are 200 and -200.
  file.writeUInt16LE(2, 22);
  // The chunk's length is 3, so a filling byte follows. A reader that skipped just 3 bytes would
  // miss the "data" chunk.
  const oddChunk = Buffer.from("LIST\x03\0\0\0abc\0", "latin1");
  expect(readWav(Buffer.concat([file.subarray(0, 36), oddChunk, file.subarray(36)]))).toEqual({
    pcm: Int16Array.of(200, -200),
    rate: 44_100,
  });
});

it("keeps a voice through resampling, and takes out what the lower rate can't hold", async () => {
  const kept = async (hertz: number) =>
    levelOf(await resample(tone(500, hertz), 24_000, 16_000)) / levelOf(tone(500));
  expect(await kept(3000)).toBeCloseTo(1, 1);
  // A rate of 16 kHz can't hold anything above 8000 Hz. Unfiltered, 11,000 Hz would come back as a
  // tone of 5000 Hz.
  expect(await kept(11_000)).toBeLessThan(0.02);
});

// The lengths are in milliseconds. Unless the recording is silent, they add up to all of it: 3300
// + 1400 is 3000 + 700 + 1000, with the cut 300 ms into the pause.
it.each<[string, Pcm[], number[]]>([
  ["at a pause", [tone(3000), quiet(700), tone(1000)], [3300, 1400]],
  ["not at a short or early pause", [tone(500), quiet(700), tone(2000), quiet(400), tone(500)], [4100]],
  ["at the quietest point when there is no pause", [tone(20_000), quiet(20), tone(9000)], [20_000, 9020]],
  ["to nothing when it is silent", [quiet(5000)], []],
])("cuts a recording %s", (_, parts, lengths) => {
  const pieces: number[] = [];
  const cutter = createPieceCutter((piece) => pieces.push(durationMs(piece.length)));
  // 2229 samples aren't a multiple of a frame's 480, so chunks end in the middle of frames.
  for (const chunk of slices(joinPcm(parts), 2229)) cutter.add(chunk);
  cutter.end();
  expect(pieces).toEqual(lengths);
});
