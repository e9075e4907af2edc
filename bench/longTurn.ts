/*
 * Lets an agent read far more text than its context window holds, against a scripted provider, and
 * judges the run by two ratios: reads per file, and how much of what was sent repeats the request
 * before. The files are written first, then the whole task runs, and the figures come from what
 * the reader and the provider have recorded. The comparison of beginnings also serves the
 * benchmark of follow-ups.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { practicePreset, runAgent } from "../tests/support/agentRun";
import { readPatiently } from "../tests/support/patientReader";
import { type SeenRequest, startProvider } from "../tests/support/provider";
import { connectClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import type { Figure } from "./figure";

const WINDOW = 32_000;
const TIMES_FILLED = 10;
const CHARACTERS_A_TOKEN = 3.5;

/** A task that fills the model's window ten times over: what is read again, and what is paid for again. */
export async function longTurn(): Promise<Figure[]> {
  const [data, project, provider] = await Promise.all([makeFolder(), makeFolder(), startProvider()]);
  const vantre = await startVantre(data.path, [], provider.env);
  const client = await connectClient(vantre.address);
  try {
    const names: string[] = [];
    // 32,000 * 10 * 3.5 makes 1,120,000 characters to spread over the files.
    for (let left = WINDOW * TIMES_FILLED * CHARACTERS_A_TOKEN; left > 0; ) {
      // Sizes vary from 2000 to 13,999 but are the same in every run: file 0 gets 2000, file 1
      // gets 4711 and file 5 gets 3555.
      const size = 2000 + ((names.length * 2711) % 12_000);
      const name = `file-${names.length}.txt`;
      // Each line has 60 characters with its line break, and repeat drops the fraction: a size of
      // 2000 gives 33 lines, or 1980 characters.
      await writeFile(
        join(project.path, name),
        `${"Some words of this file".padEnd(59)}\n`.repeat(size / 60),
      );
      names.push(name);
      left -= size;
    }
    const task = "Read all files";
    const reading = readPatiently(provider, task, names, { between: () => ["On to the next."] });
    const run = await runAgent(client, task, {
      projectDir: project.path,
      chatId: "long",
      modelPreset: { ...practicePreset, max_tokens: WINDOW, max_completion_tokens: 4000 },
    });
    const { error } = await run.end();
    // A run that stopped early would have fewer reads and so better figures, hence it counts as a
    // failure.
    if (error || reading.finished().length < names.length) throw new Error(`The task wasn't done: ${error}`);
    return [
      { what: "reads for each file", value: reading.reads / names.length, limit: 1.1, unit: "" },
      {
        what: "of all tokens sent came from the provider's cache",
        value: 100 * cachedShare(provider.requests),
        limit: 70,
        isLeast: true,
        unit: "%",
      },
    ];
  } finally {
    client.close();
    await vantre.stop();
    await provider.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

/** A provider's cache holds what begins like the request before. */
function cachedShare(requests: SeenRequest[]): number {
  const texts = requests.map(({ body }) => JSON.stringify([body.tools, body.messages]));
  let sent = 0;
  let cached = 0;
  for (const [index, text] of texts.entries()) {
    sent += text.length;
    // The first request has nothing before it: it adds to what was sent, but nothing to what was
    // cached.
    cached += sameBeginning(text, texts[index - 1] ?? "");
  }
  return cached / sent;
}

export function sameBeginning(text: string, before: string): number {
  let same = 0;
  // The length check ends the loop for equal texts, where both sides would otherwise be undefined
  // for ever. A shorter text before ends it by itself. "abcd" after "abxd" gives 2.
  while (same < text.length && text[same] === before[same]) same++;
  return same;
}
