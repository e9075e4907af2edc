import { spawnSync } from "node:child_process";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { readWav } from "../host/voice/speech/wav";
import { openDesktop } from "../tests/support/desktop";
import { browserWithMicrophone, microphoneFlags, say } from "../tests/support/microphone";
import { addPracticeModel } from "../tests/support/practiceModel";
import { type ScriptedProvider, startProvider } from "../tests/support/provider";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median, medianTime, timeOf } from "./figure";

const PROGRAMS = ["flite", "Xvfb", "xterm", "xdotool", "xclip"];
const SERVER_MS = 300;
const RUNS = 3;
/** Every hold ends so far into a sentence, so that its last piece is of one length. */
const INTO_SENTENCE_MS = 1500;

/** What dictation adds to the recogniser's own time. The microphone repeats one sentence, with a pause after it. */
export async function dictation(): Promise<Figure[]> {
  const missing = PROGRAMS.filter((name) => spawnSync("which", [name]).status !== 0);
  if (missing.length > 0) {
    console.log(`\nThe dictation benchmark needs ${missing.join(", ")}.`);
    return [];
  }
  const [folder, project, provider] = await Promise.all([makeFolder(), makeFolder(), startProvider()]);
  provider.speech.recognise = () => wait(SERVER_MS, "Some words.");
  const file = await say(folder.path, "please open the settings and show me the list of files");
  const { pcm, rate } = readWav(await readFile(file));
  const sentenceMs = (pcm.length / rate) * 1000;
  const desktop = await openDesktop(folder.path);
  const VANTRE_BROWSER = await browserWithMicrophone(folder.path, file);
  const vantre = await startVantre(join(folder.path, "data"), [project.path], {
    ...desktop.variables,
    VANTRE_BROWSER,
  });
  const browser = await launchUsersBrowser(microphoneFlags(file, true));
  try {
    const client = await connectClient(vantre.address);
    await addPracticeModel(client);
    await client.request("store:set", "speechConfig", { listen: { address: provider.address } });
    const page = await openWindow(browser, vantre.address);
    await page.getByTestId("chat-input").click();

    const short: number[] = [];
    for (let run = 0; run < RUNS; run++) short.push(await dictate(page, sentenceMs + INTO_SENTENCE_MS));
    const direct = await medianTime(RUNS, () => postLastPiece(provider));
    provider.speech.recordings.length = 0;
    const longMs = Math.round(60_000 / sentenceMs) * sentenceMs + INTO_SENTENCE_MS;
    const long = await dictate(page, longMs);
    const sentMs = provider.speech.recordings.reduce((sum, { seconds }) => sum + seconds * 1000, 0);
    const helpers = spawnSync("pgrep", [
      "-P",
      String(vantre.process.pid),
      "-f",
      "keyHelper|dictation-browser",
    ]);

    await client.request("global-dictation:enable", "F9");
    while (!(await client.request("global-dictation:get-state")).isReady) await wait(50);
    const typed: number[] = [];
    for (let run = 0; run < RUNS; run++) typed.push(await dictateElsewhere(desktop, client));
    await client.request("global-dictation:disable");
    client.close();

    const beside = `the server alone: ${direct.toFixed(0)} ms`;
    return [
      {
        what: `release to text in the composer, after 5 s (${beside})`,
        value: median(short),
        limit: direct + 100,
        unit: "ms",
      },
      { what: "the same after 60 s with pauses", value: long, limit: direct + 100, unit: "ms" },
      { what: "audio sent for those 60 s", value: sentMs, limit: 1.1 * longMs, unit: "ms" },
      {
        what: `release to text in another program (${beside})`,
        value: median(typed),
        limit: direct + 250,
        unit: "ms",
      },
      {
        what: "helpers while system-wide dictation is off",
        value: helpers.stdout.toString().split("\n").length - 1,
        limit: 0,
        unit: "",
      },
    ];
  } finally {
    await Promise.all([browser.close(), vantre.stop(), provider.stop()]);
    desktop.close();
    await Promise.all([folder.remove(), project.remove()]);
  }
}

/** From the key's release until the composer has its final text and is writable, by the page's own clock. */
async function dictate(page: Page, holdMs: number): Promise<number> {
  await page.keyboard.down("ControlRight");
  const measured = page.getByTestId("chat-input").evaluate(
    (editor) =>
      new Promise<number>((resolve) =>
        addEventListener("keyup", ({ timeStamp }) => {
          const observer = new MutationObserver(() => resolve(performance.now() - timeStamp));
          observer.observe(editor, { attributeFilter: ["contenteditable"] });
        }),
      ),
  );
  await wait(holdMs);
  await page.keyboard.up("ControlRight");
  return measured;
}

async function postLastPiece({ address, speech }: ScriptedProvider): Promise<unknown> {
  const body = new FormData();
  body.set("model", "whisper-1");
  body.set("file", new Blob([new Uint8Array(speech.recordings.at(-1)?.wav ?? [])]), "audio.wav");
  return (await fetch(`${address}/v1/audio/transcriptions`, { method: "POST", body })).json();
}

async function dictateElsewhere(
  desktop: Awaited<ReturnType<typeof openDesktop>>,
  client: SocketClient,
): Promise<number> {
  await desktop.run("xdotool", "keydown", "F9");
  // A first piece is through when the pause is half over; the release comes in the next sentence.
  const pieces = client.events("global-dictation:partial").length;
  while (client.events("global-dictation:partial").length === pieces) await wait(20);
  await wait(INTO_SENTENCE_MS);
  const count = async () => (await desktop.typed()).split("words.").length;
  const before = await count();
  return timeOf(async () => {
    await desktop.run("xdotool", "keyup", "F9");
    while ((await count()) === before) await wait(5);
  });
}
