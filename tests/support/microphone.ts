import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { findBrowser } from "../../host/chromium/findBrowser";
import { joinPcm } from "../../host/voice/speech/pcm";
import { readWav, writeWav } from "../../host/voice/speech/wav";
import type { SeenRecording } from "./provider/speech";

const run = promisify(execFile);

/** Has a browser play a WAV file as its microphone, from the start each time that is opened. */
const playing = (file: string, loops: boolean) => [
  "--use-fake-device-for-media-stream",
  `--use-file-for-fake-audio-capture=${file}${loops ? "" : "%noloop"}`,
];

/** For a test's own browser, which then asks nobody for the microphone. */
export const microphoneFlags = (file: string, loops = false) => [
  ...playing(file, loops),
  "--use-fake-ui-for-media-stream",
];

/** A program for VANTRE_BROWSER, so that the browsers of a host hear the file, over and over. */
export async function browserWithMicrophone(folder: string, file: string): Promise<string> {
  const path = join(folder, "browser.sh");
  await writeFile(path, `#!/bin/sh\nexec "${findBrowser()}" ${playing(file, true).join(" ")} "$@"\n`, {
    mode: 0o755,
  });
  return path;
}

/** A WAV file in a voice that `recognise` understands, with a pause at its end. Needs the Debian package flite. */
export async function say(folder: string, text: string): Promise<string> {
  const file = join(folder, `${randomUUID()}.wav`);
  await run("flite", ["-voice", "rms", "-t", text, "-o", file]);
  const { pcm, rate } = readWav(await readFile(file));
  await writeFile(file, writeWav(joinPcm([pcm, new Int16Array(rate)]), rate));
  return file;
}

/** Real recognition, of key words at least. Needs the Debian packages pocketsphinx and pocketsphinx-en-us. */
export async function recognise(folder: string, { wav }: SeenRecording): Promise<string> {
  const file = join(folder, `${randomUUID()}.wav`);
  await writeFile(file, wav);
  return (await run("pocketsphinx_continuous", ["-infile", file, "-logfn", "/dev/null"])).stdout;
}
