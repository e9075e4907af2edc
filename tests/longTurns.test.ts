/*
 * Puts an agent through turns whose files come to about five times what the model's window holds,
 * and checks that every line of them was still read. A seeded generator settles file sizes, line
 * widths and the scripted reader's moves, so a window and run number that fail can be repeated.
 * While a turn is under way a steering message is injected, and the last request that offers tools
 * must hold both it and the task. A second test takes a window that is too small to begin with and
 * reads the numbers out of the error.
 */
import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { WINDOW_TOO_SMALL } from "../contract";
import { practicePreset, runAgent } from "./support/agentRun";
import { readPatiently } from "./support/patientReader";
import { openTestbed, type Testbed } from "./support/testbed";

/** Turns that outgrow their model's window. The provider reads every request, and finds what is missing in it. */

let testbed: Testbed;

// WINDOWS is declared further down. That works because this callback runs after the whole module
// has been evaluated; reading it directly at this level would throw.
beforeAll(async () => {
  testbed = await openTestbed({
    provider: { models: WINDOWS.map((context) => ({ id: `window-${context}`, context })) },
  });
});
afterAll(() => testbed.close());

const WINDOWS = [16_384, 32_768, 65_536, 200_000];

/** The same numbers each time. */
function dice(seed: number) {
  let state = seed;
  return (below: number): number => {
    // The product can exceed 2 ** 53 and lose low bits, but the same seed loses the same ones each
    // time. The state stays below 2 ** 31, so a roll lies between 0 and below - 1.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

const presetOf = (window: number) => ({
  ...practicePreset,
  model: `window-${window}`,
  model_id: `window-${window}`,
  max_tokens: window,
  max_completion_tokens: undefined,
});

it.each(WINDOWS.flatMap((window) => [1, 2, 3].map((seed) => ({ window, seed }))))(
  "reads files of any size to the end in a window of $window tokens, run $seed",
  async ({ window, seed }) => {
    const roll = dice(seed * window);
    const { project, provider, client } = testbed;
    const names: string[] = [];
    const texts = new Map<string, string[]>();
    // About five windows full, in files from a few lines to more than the window holds.
    for (let left = window * 3.5 * 5; left > 0; ) {
      // The exponent runs from 0 to 11, so for a window of 16384 the sizes go from 57344
      // characters down to 662.
      const size = Math.floor(window * 3.5 * 1.5 ** -roll(12));
      // One roll in eight is 0 and makes the whole file a single line; the other widths are 20 to
      // 139 characters.
      const width = roll(8) ? 20 + roll(120) : size;
      const lines = Array.from({ length: Math.ceil(size / width) }, (_, line) =>
        `${names.length}.${line} `.padEnd(width, "word "),
      );
      const name = `${seed}-${window}-${names.length}.txt`;
      await writeFile(join(project.path, name), lines.join("\n"));
      names.push(name);
      texts.set(name, lines);
      left -= size;
    }

    const task = `Task ${randomUUID()}: read everything, and keep to the rules.`;
    const reading = readPatiently(provider, task, names, {
      together: () => 1 + (roll(3) ? 0 : roll(10)),
      inOneCall: () => roll(2) === 0,
      between: () =>
        [
          [],
          [],
          [`I go on. ${"Hm. ".repeat(roll(200))}`],
          [{ reasoning: `What was it that I wanted to know? ${roll(1000)}` }],
          [
            {
              call: "Bash",
              input: { command: `seq ${roll(4000)}`, description: "Count" },
            },
          ],
        ][roll(5)],
    });
    const run = await runAgent(client, task, {
      projectDir: project.path,
      chatId: randomUUID(),
      modelPreset: presetOf(window),
    });
    const steer = `Also: ${randomUUID()}`;
    // Waiting for a tool result makes sure that the message arrives in the midst of the turn and
    // not before it.
    await run.event("toolResult");
    await client.request("llm:inject-user-message", steer, run.id, [], "steer");
    expect(await run.end()).toMatchObject({ done: true });
    expect(reading.finished()).toEqual(names);
    for (const [name, lines] of texts) expect([...reading.seen(name).values()], name).toEqual(lines);
    const last = provider.requests.findLast(({ tools }) => tools.length > 0);
    const words = last?.messages.flatMap(({ texts }) => texts) ?? [];
    // Equality demands each of the two exactly once, and the task first.
    expect(words.filter((text) => text === task || text === steer)).toEqual([task, steer]);
  },
);

it("tells what a window that is too small for the agent would have to hold", async () => {
  const { project, client } = testbed;
  const run = await runAgent(client, "Hi", {
    projectDir: project.path,
    chatId: randomUUID(),
    modelPreset: presetOf(8192),
    messages: [
      { role: "system", content: "Rules. ".repeat(3000) },
      { role: "user", content: "Hi" },
    ],
  });
  const { error } = await run.end();
  expect(error).toContain(WINDOW_TOO_SMALL);
  // The error is the marker followed by JSON, so cutting off the marker's length leaves what can
  // be parsed.
  const { window, needed } = JSON.parse(String(error).slice(WINDOW_TOO_SMALL.length));
  expect(window).toBe(8192);
  expect(needed).toBeGreaterThan(9000);
});
