import { setTimeout as sleep } from "node:timers/promises";
import { bytesOfPcm, tone } from "../host/voice/speech/pcm";
import { startCompanion } from "../tests/support/companion";
import { addPracticeModel } from "../tests/support/practiceModel";
import { startProvider } from "../tests/support/provider";
import { connectClient } from "../tests/support/socketClient";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median, timeOf } from "./figure";

const SERVER_MS = 100;
/** recognition, the model's first word, six more at its pace, and the voice */
const SERVERS_MS = 3 * SERVER_MS + 30;

async function until(holds: () => boolean): Promise<void> {
  while (!holds()) await sleep(1);
}

/** Counts long tasks for ten seconds. A text, since the compiler would add helpers to a function. */
const LONGEST_TASK = `new Promise((done) => {
  let longest = 0;
  new PerformanceObserver((tasks) => { longest = Math.max(longest, ...tasks.getEntries().map((task) => task.duration)); })
    .observe({ type: "longtask" });
  setTimeout(() => done(longest), 10000);
})`;
const FRAMES_IN_A_SECOND = `new Promise((done) => {
  let frames = 0;
  const request = requestAnimationFrame;
  window.requestAnimationFrame = (draw) => (frames++, request(draw));
  setTimeout(() => done(frames), 1000);
})`;

export async function companion(): Promise<Figure[]> {
  const [data, provider, browser] = await Promise.all([
    makeFolder(),
    startProvider({ pace: 5 }),
    launchUsersBrowser(),
  ]);
  const vantre = await startVantre(data.path, [], { ...provider.env, HOME: data.path });
  const figures: Figure[] = [];
  try {
    const client = await connectClient(vantre.address, "bench");
    await client.request("store:set", "onboardingDone", false);
    for (const reducedMotion of ["reduce", "no-preference"] as const) {
      const page = await openWindow(browser, vantre.address);
      await page.emulateMedia({ reducedMotion });
      await page.getByTestId("aurora-orb").waitFor();
      await sleep(1000);
      const what = `longest task over 50 ms in 10 s of the first run (reduced motion: ${reducedMotion})`;
      figures.push({ what, value: await page.evaluate<number>(LONGEST_TASK), limit: 50, unit: "ms" });
      if (reducedMotion === "no-preference") {
        await page.getByRole("button", { name: "Set up later" }).click();
        await page.getByTestId("vantre-orb-stage").waitFor({ state: "detached" });
        const value = await page.evaluate<number>(FRAMES_IN_A_SECOND);
        figures.push({ what: "animation frames after the orb has gone", value, limit: 0, unit: "" });
      }
      await page.close();
    }

    await addPracticeModel(client);
    const service = { address: provider.address };
    await client.request("store:set", "speechConfig", { listen: service, speak: service });
    const { voice } = provider.speech;
    provider.speech.recognise = () => sleep(SERVER_MS, "Hello");
    provider.speech.voice = (asked) => sleep(SERVER_MS).then(() => voice(asked));
    const talk = { conversationId: await startCompanion(client, data.path) };
    const count = (channel: "companion:audio" | "companion:audio-done") => client.events(channel).length;
    const stops: number[] = [];
    for (const sentences of [2, 200]) {
      const times: number[] = [];
      for (let run = 0; run < 5; run++) {
        provider.next({ pause: SERVER_MS }, "This is one sentence of the answer. ".repeat(sentences));
        await client.request("companion:append-audio", {
          ...talk,
          audio: bytesOfPcm(tone(2000)).toString("base64"),
        });
        const [sounds, ends] = [count("companion:audio"), count("companion:audio-done")];
        void client.request("companion:force-commit", talk);
        times.push(await timeOf(() => until(() => count("companion:audio") > sounds)));
        void client.request("companion:realtime-cancel-response", talk);
        stops.push(await timeOf(() => until(() => count("companion:audio-done") > ends)));
      }
      const what = `commit to first sound, ${sentences} sentences (the servers wait ${SERVERS_MS} ms)`;
      figures.push({ what, value: median(times), limit: SERVERS_MS + 150, unit: "ms" });
    }
    const what = "interruption to the answer's end in the host (the detector needs 680 ms before it)";
    figures.push({ what, value: median(stops), limit: 320, unit: "ms" });
    client.close();
    return figures;
  } finally {
    await Promise.all([browser.close(), vantre.stop()]);
    await Promise.all([provider.stop(), data.remove()]);
  }
}
