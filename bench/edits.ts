import { randomUUID } from "node:crypto";
import { readdir, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { runAgent } from "../tests/support/agentRun";
import { addPracticeModel } from "../tests/support/practiceModel";
import { type ScriptedProvider, startProvider } from "../tests/support/provider";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, timeOf } from "./figure";

const LINE = "export const value = compute(settings, 12345); // as it was before\n";
const about = { what: "Change a value", why: "Asked" };
const REVIEWED_FILES = 150;
const FILES_IN_A_TURN = 30;

/** What edits cost beside the lines that they change, and how long a turn goes on after its last word. */
export async function edits(): Promise<Figure[]> {
  const [data, project, provider, browser] = await Promise.all([
    makeFolder("bench-"),
    makeFolder("bench-"),
    startProvider(),
    launchUsersBrowser(),
  ]);
  const vantre = await startVantre(data.path, [project.path], provider.env);
  const client = await connectClient(vantre.address);
  try {
    await addPracticeModel(client);
    const page = await openWindow(browser, vantre.address);
    await page.getByTestId("chat-input").waitFor();
    let sent = 0;
    page.on("websocket", (socket) =>
      socket.on("framesent", ({ payload }) => {
        sent += payload.length;
      }),
    );
    await page.reload();
    const bench = { page, provider, project: project.path, sent: () => sent };
    return [
      ...(await editOften(bench, 40, 72_000)),
      ...(await editOften(bench, 25, 370_000)),
      await reviewMany(client, provider, project.path),
    ];
  } finally {
    client.close();
    await browser.close();
    await vantre.stop("SIGKILL");
    await provider.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

interface Bench {
  page: Page;
  provider: ScriptedProvider;
  project: string;
  /** how many bytes the window has sent */
  sent(): number;
}

async function editOften(bench: Bench, count: number, size: number): Promise<Figure[]> {
  const name = `large-${size}.ts`;
  const lines = Array.from({ length: Math.round(size / LINE.length) }, (_, line) =>
    LINE.replace("12345", String(10_000 + line)),
  );
  await writeFile(join(bench.project, name), lines.join(""));
  const read = (offset: number) => ({ call: "Read", input: { file_path: name, offset, limit: 5 } });
  // A model that asks for the same again and again is stopped.
  const plain = await runTurn(
    bench,
    Array.from({ length: count + 1 }, (_, call) => read(1 + call * 5)),
  );

  const step = Math.floor(lines.length / count);
  const edited = Array.from({ length: count }, (_, edit) => lines[edit * step]);
  const changes = edited.map((line) => ({
    call: "Edit",
    input: { file_path: name, old_string: line, new_string: line.replace("before", "after"), ...about },
  }));
  const turn = await runTurn(bench, [read(1), ...changes]);

  const changed = edited.join("").length * 2;
  const of = `${count} one-line edits in ${size / 1000} KB`;
  return [
    { what: `sent by the window for a changed byte, ${of}`, value: turn.sent / changed, limit: 50, unit: "" },
    { what: `stored for a changed byte, ${of}`, value: turn.stored / changed, limit: 50, unit: "" },
    {
      what: `from the last word to the end, ${of}, beside twice the same turn without`,
      value: turn.ending,
      limit: 2 * plain.ending,
      unit: "ms",
    },
  ];
}

/** A turn in a chat of its own. */
async function runTurn(
  { page, provider, project, sent }: Bench,
  calls: readonly { call: string; input: Record<string, unknown> }[],
) {
  await page.getByLabel("New chat").click();
  const editor = page.getByTestId("chat-input").filter({ visible: true });
  await editor.click();
  await page.waitForTimeout(2000);
  const before = await sizeOf(join(project, ".vantre"));
  const sentBefore = sent();
  for (const call of calls) provider.nextRound(call);
  const lastWord = `Done ${randomUUID().slice(0, 8)}`;
  provider.nextRound(lastWord);
  await page.keyboard.type("Go on");
  await page.keyboard.press("Enter");
  await page.getByText(lastWord).waitFor({ timeout: 300_000 });
  const ending = await timeOf(() =>
    page.getByTestId("stop-button").waitFor({ state: "detached", timeout: 300_000 }),
  );
  await page.waitForTimeout(2000);
  return { sent: sent() - sentBefore, ending, stored: (await sizeOf(join(project, ".vantre"))) - before };
}

async function sizeOf(folder: string): Promise<number> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  const sizes = entries.map(async (entry) =>
    entry.isFile() ? (await stat(join(entry.parentPath, entry.name)).catch(() => ({ size: 0 }))).size : 0,
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

/** Accepting many files at once, and undoing that. */
async function reviewMany(
  client: SocketClient,
  provider: ScriptedProvider,
  projectDir: string,
): Promise<Figure> {
  const chatId = randomUUID();
  for (let made = 0; made < REVIEWED_FILES; made += FILES_IN_A_TURN) {
    for (let file = made; file < made + FILES_IN_A_TURN; file++)
      provider.next({ call: "Write", input: { file_path: `made/${file}.ts`, content: LINE, ...about } });
    provider.next("Done.");
    await (await runAgent(client, "Write them", { projectDir, chatId })).end();
  }
  const { entries } = await client.request("fcs:list", { chatId });
  const decisions = { 0: true };
  const files = entries.map(({ filePath }) => ({ filePath, decisions }));
  const undone = files.map(({ filePath }) => ({
    filePath,
    decisions: {},
    knownDecisions: decisions,
    completed: false,
  }));
  const accepting = await timeOf(() => client.request("fcs:writeReviewMergedBatch", { chatId, files }));
  const undoing = await timeOf(() => client.request("fcs:writeReviewMergedBatch", { chatId, files: undone }));
  return {
    what: `undoing the acceptance of ${REVIEWED_FILES} files, beside twice accepting them`,
    value: undoing,
    limit: 2 * accepting,
    unit: "ms",
  };
}
