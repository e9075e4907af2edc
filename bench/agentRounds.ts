/*
 * Measures the host's own share of an agent run, with a scripted provider in place of a real
 * model, so that the provider's times are known. One host and one client serve the measurements of
 * the rounds and of the first word; the first request needs a fresh process each time and starts
 * its own hosts. The measurements await one another, because they share the provider's queue of
 * answers and its list of requests.
 */
import { runAgent } from "../tests/support/agentRun";
import { type ScriptedProvider, startProvider } from "../tests/support/provider";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { type Figure, median } from "./figure";
import { longestHold, watchLoop } from "./loopHold";

const ROUNDS = 205;
const TURNS = 40;
const STARTS = 5;

/**
 * A run of many short commands: what the host adds between the provider's answer and the next request,
 * early and late in the run, and how fast the answer's first word comes through.
 */
export async function agentRounds(): Promise<Figure[]> {
  const [data, project, provider] = await Promise.all([makeFolder(), makeFolder(), startProvider()]);
  const vantre = await startVantre(data.path, [], provider.env);
  const client = await connectClient(vantre.address);
  try {
    return [
      ...(await measureRounds(client, provider, project.path)),
      await measureFirstWord(client, provider, project.path),
      await measureFirstCall(provider, project.path),
    ];
  } finally {
    client.close();
    // The host stops before the provider that it calls and before the folders that it uses are
    // removed.
    await vantre.stop();
    await provider.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

/** The first request after a start loads the tools, the loop and the provider's package. */
async function measureFirstCall(provider: ScriptedProvider, projectDir: string): Promise<Figure> {
  const data = await makeFolder();
  const holds: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    const vantre = await startVantre(data.path, [], { ...provider.env, ...watchLoop });
    const client = await connectClient(vantre.address);
    provider.next("Hello there.");
    // This reading is dropped, so that the start isn't taken for the request's hold; the one after
    // the run counts.
    await longestHold(vantre);
    await (await runAgent(client, "Hello", { projectDir, chatId: "first" })).end();
    holds.push(await longestHold(vantre));
    client.close();
    await vantre.stop();
  }
  await data.remove();
  return {
    what: "longest hold of the host's loop by the first request",
    value: median(holds),
    limit: 20,
    unit: "ms",
  };
}

async function measureRounds(
  client: SocketClient,
  provider: ScriptedProvider,
  projectDir: string,
): Promise<Figure[]> {
  // The provider's list also holds requests of earlier runs; only those from here on belong to
  // this one.
  const first = provider.requests.length;
  const echo = { call: "Bash", input: { command: "echo hello", description: "Say hello" } };
  // The answers are queued before the run starts: 205 commands, then a plain text that ends it.
  for (let round = 0; round < ROUNDS; round++) provider.next(echo);
  provider.next("Done.");
  await (await runAgent(client, "Say hello often", { projectDir, chatId: "rounds" })).end();
  const requests = provider.requests.slice(first);
  // A round lasts from the end of one answer to the arrival of the next request. The slice drops
  // the first request, so index 0 pairs request 1 with answer 0, and 206 requests give 205 rounds.
  const rounds = requests
    .slice(1)
    .map(({ receivedAt }, index) => receivedAt - (requests[index].answeredAt as number));
  // The median of eleven rounds with the given one, counted from 1, in the middle. For 200 the
  // slice is 194 to 204, around index 199, which is why ROUNDS must be at least 205.
  const around = (round: number) => median(rounds.slice(round - 6, round + 5));
  return [
    { what: "a round with one command", value: median(rounds), limit: 15, unit: "ms" },
    { what: "the 200th round, beside twice the 10th", value: around(200), limit: 2 * around(10), unit: "ms" },
  ];
}

async function measureFirstWord(
  client: SocketClient,
  provider: ScriptedProvider,
  projectDir: string,
): Promise<Figure> {
  const delays: number[] = [];
  for (let turn = 0; turn < TURNS; turn++) {
    let arrivedAt = 0;
    const stop = client.on("llm:response", ({ delta }) => {
      // Only the first piece with text sets the time. Adding timeOrigin turns the process's own
      // clock into time since the epoch, to be set against the provider's firstPartAt.
      if (delta) arrivedAt ||= performance.timeOrigin + performance.now();
    });
    provider.next({ pause: 30 }, "Hello there.");
    await (await runAgent(client, "Hello", { projectDir, chatId: "words" })).end();
    stop();
    delays.push(arrivedAt - (provider.requests.at(-1)?.firstPartAt as number));
  }
  return {
    what: "from the provider's first word to the window",
    value: median(delays),
    limit: 10,
    unit: "ms",
  };
}
