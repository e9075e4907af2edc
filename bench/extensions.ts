import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import type { Hook } from "../contract";
import { callTools } from "../tests/support/callTools";
import { referenceConfig } from "../tests/support/mcp/referenceServer";
import { addPracticeModel } from "../tests/support/practiceModel";
import { skillText, writeFiles } from "../tests/support/skillSources";
import { openTestbed, type Testbed } from "../tests/support/testbed";
import { launchUsersBrowser, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median, medianTime, timeOf } from "./figure";
import { longestHold, watchLoop } from "./loopHold";

const ROUNDS = 30;
const PASSES = 5;
const SKILLS = 500;

/** What skills, MCP servers and hooks cost, each beside the same without them. */
export async function extensions(): Promise<Figure[]> {
  const figures: Figure[] = [];
  for (const measure of [measureRounds, measureAllSetUp, measureSkills, measureLibrary, measureStart]) {
    const testbed = await openTestbed({ env: (dataDir) => ({ ...watchLoop, HOME: dataDir }) });
    await testbed.client.request("window:save-project", testbed.project.path);
    figures.push(...(await measure(testbed).finally(testbed.close)));
  }
  return figures;
}

/** The cases take turns, so that a busy moment of the machine falls on all of them. */
async function inTurns(cases: (() => Promise<number>)[]): Promise<number[]> {
  const times = cases.map((): number[] => []);
  for (let pass = 0; pass < PASSES; pass++)
    for (const [index, run] of cases.entries()) times[index].push(await run());
  return times.map(median);
}

/** What the host adds between the provider's answer and the next request. */
async function timeOfRound(testbed: Testbed, call: [string, Record<string, unknown>]): Promise<number> {
  const { requests } = await callTools(testbed, Array(ROUNDS).fill(call));
  return median(
    requests.slice(1).map(({ receivedAt }, index) => receivedAt - (requests[index].answeredAt as number)),
  );
}

const hook: Hook = {
  id: "1",
  name: "",
  enabled: true,
  event: "tool_after",
  action: { type: "command", command: "true" },
};
const unfitting = Array.from({ length: 20 }, (_, index) => ({
  ...hook,
  matches: [{ field: "toolName", pattern: `Other${index}`, isRegex: index % 2 === 0 }],
}));

async function measureAllSetUp(setUp: Testbed): Promise<Figure[]> {
  const { client, dataDir } = setUp;
  const names = Array.from({ length: 20 }, (_, index) => `skill-${index}`);
  await writeFiles(
    join(dataDir, "skills"),
    Object.fromEntries(names.map((name) => [`${name}/SKILL.md`, skillText(name, "Step.")])),
  );
  await client.request("store:set", "hooksConfig", { globalHooks: unfitting });
  for (let server = 0; server < 5; server++) {
    await client.request("mcp:add-server", `server${server}`, referenceConfig, "local");
    await client.request("mcp:connect-server", `server${server}`);
  }
  const plain = await openTestbed({ env: (dataDir) => ({ ...watchLoop, HOME: dataDir }) });
  const [without, withAll] = await inTurns(
    [plain, setUp].map(
      (bed) => () => timeOfRound(bed, ["Bash", { command: "echo hello", description: "Say hello" }]),
    ),
  ).finally(plain.close);
  return [
    {
      what: `a round with one command, 20 hooks, 20 skills and five servers (without: ${without.toFixed(1)} ms)`,
      value: withAll,
      limit: 9.5,
      unit: "ms",
    },
  ];
}

async function measureLibrary(testbed: Testbed): Promise<Figure[]> {
  const [held] = await inTurns([
    async () => {
      await testbed.restart();
      const { client, vantre } = testbed;
      await longestHold(vantre);
      await client.request("mcp:add-server", "ref", referenceConfig, "user");
      await client.request("mcp:connect-server", "ref");
      const hold = await longestHold(vantre);
      await client.request("mcp:remove-server", "ref", "user");
      return hold;
    },
  ]);
  return [
    { what: "the longest hold of the host's loop by the first server", value: held, limit: 20, unit: "ms" },
  ];
}

async function measureRounds(testbed: Testbed): Promise<Figure[]> {
  const { client } = testbed;
  await client.request("mcp:add-server", "ref", referenceConfig, "local");
  await client.request("mcp:connect-server", "ref");
  const round =
    (call: [string, Record<string, unknown>], globalHooks: Hook[] = []) =>
    async () => {
      await client.request("store:set", "hooksConfig", { globalHooks });
      return timeOfRound(testbed, call);
    };
  const todo: [string, Record<string, unknown>] = ["TodoWrite", { todos: [] }];
  const [plain, echo, withUnfitting, withCommand, bash] = await inTurns([
    round(todo),
    round(["mcp__ref__echo", { message: "hi" }]),
    round(todo, unfitting),
    round(todo, [hook]),
    () => medianTime(ROUNDS, () => promisify(execFile)("bash", ["--norc", "-c", "true"])),
  ]);
  return [
    {
      what: "a round with a server's tool, beside one with TodoWrite and 5 ms",
      value: echo,
      limit: plain + 5,
      unit: "ms",
    },
    {
      what: "a round with twenty hooks that don't fit, beside none and 1 ms",
      value: withUnfitting,
      limit: plain + 1,
      unit: "ms",
    },
    {
      what: "a round with a command hook, beside none, a bare shell and 10 ms",
      value: withCommand,
      limit: plain + bash + 10,
      unit: "ms",
    },
  ];
}

async function measureSkills(testbed: Testbed): Promise<Figure[]> {
  const folder = join(testbed.dataDir, "skills");
  const names = Array.from({ length: SKILLS }, (_, index) => `skill-${index}`);
  // Every fifth head needs the YAML reader.
  const textOf = (name: string, index: number) =>
    skillText(name, "Step.\n".repeat(500), index % 5 ? "" : "metadata:\n  author: Someone\n");
  await writeFiles(
    folder,
    Object.fromEntries(names.map((name, index) => [`${name}/SKILL.md`, textOf(name, index)])),
  );
  const holds: number[] = [];
  const [bare, listed] = await inTurns([
    () => timeOf(() => Promise.all(names.map((name) => readFile(join(folder, name, "SKILL.md"), "utf8")))),
    async () => {
      await testbed.restart("SIGKILL");
      await longestHold(testbed.vantre);
      const time = await timeOf(() => testbed.client.request("skill:get-all"));
      holds.push(await longestHold(testbed.vantre));
      return time;
    },
  ]);
  const edited = await timeOf(async () => {
    const told = new Promise((resolve) => testbed.client.on("skills:updated", resolve));
    await writeFiles(folder, { "skill-0/SKILL.md": skillText("skill-0", "", "version: 2\n") });
    await told;
    while ((await testbed.client.request("skill:get-all"))[0].version !== "2") await sleep(5);
  });
  return [
    {
      what: "the first list of 500 skills, beside three times a bare read",
      value: listed,
      limit: 3 * bare,
      unit: "ms",
    },
    { what: "the longest hold of the host's loop meanwhile", value: median(holds), limit: 20, unit: "ms" },
    { what: "until an edited skill is in the list", value: edited, limit: 1000, unit: "ms" },
  ];
}

async function measureStart(withServers: Testbed): Promise<Figure[]> {
  const [without, browser] = await Promise.all([openTestbed(), launchUsersBrowser()]);
  const testbeds = [without, withServers];
  const silent = { command: process.execPath, args: ["-e", "setInterval(() => {}, 1000)"] };
  try {
    for (const [index, config] of [silent, ...Array(4).fill(referenceConfig)].entries())
      await withServers.client.request("mcp:add-server", `server${index}`, config, "user");
    for (const { client } of testbeds) await addPracticeModel(client);
    await withServers.vantre.stop("SIGKILL");
    await without.vantre.stop("SIGKILL");
    const [none, five] = await inTurns(
      testbeds.map(({ dataDir, project, provider }) => async () => {
        const begun = performance.now();
        const vantre = await startVantre(dataDir, [project.path], provider.env);
        const page = await openWindow(browser, vantre.address);
        await page.getByTestId("chat-input").waitFor();
        const time = performance.now() - begun;
        await Promise.all([page.close(), vantre.stop("SIGKILL")]);
        return time;
      }),
    );
    return [
      {
        what: "from the start to a usable window with five servers, beside none and 10 %",
        value: five,
        limit: 1.1 * none,
        unit: "ms",
      },
    ];
  } finally {
    await Promise.all([browser.close(), without.close()]);
  }
}
