/*
 * Measures two things about local models: installing an engine with a 1 GB file from a hub on this
 * machine, and what warming saves on the first prompt. Each part gets a fresh host in its own data
 * folder, which is gone afterwards. The install is judged against a plain download and checksum of
 * the same size, and while either runs the host keeps getting small requests, which show whether
 * it still answers.
 */
import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import { installFakeEngine, putModel, startHub, tinyModel } from "../tests/support/engine";
import { cachedShareOfFirstRequest } from "../tests/support/engine/firstRequest";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { type Figure, timeOf } from "./figure";

/**
 * With -e there is no script path in argv, so the address is argv[1] and the target file argv[2].
 */
const PLAIN_DOWNLOAD =
  'require("http").get(process.argv[1], (answer) => answer.pipe(require("fs").createWriteStream(process.argv[2])))';

export async function localEngine(): Promise<Figure[]> {
  const figures = await installing();
  if (process.env.VANTRE_LLAMA_SERVER) figures.push(await warming());
  else console.log("Warming is measured only where VANTRE_LLAMA_SERVER names the real engine.");
  return figures;
}

async function withHost<T>(
  env: Record<string, string>,
  work: (client: SocketClient, dataDir: string, pid?: number) => Promise<T>,
): Promise<T> {
  const data = await makeFolder();
  const vantre = await startVantre(data.path, [], env);
  const client = await connectClient(vantre.address);
  try {
    // The await matters: without it the finally block would stop the host and remove its folder
    // while the work still runs.
    return await work(client, data.path, vantre.process.pid);
  } finally {
    client.close();
    await vantre.stop("SIGKILL");
    await data.remove();
  }
}

async function installing(): Promise<Figure[]> {
  const hub = await startHub(Buffer.alloc(1024 ** 3, "GGUF"));
  const run = promisify(execFile);
  return withHost({ HF_ENDPOINT: hub.address, VANTRE_LLAMA_SERVER: "" }, async (client, dataDir, pid) => {
    await installFakeEngine(dataDir, hub.address);
    // Linux gives VmRSS in KB, hence the division to get MB.
    const memory = () =>
      Number(readFileSync(`/proc/${pid}/status`, "utf8").match(/VmRSS:\s*(\d+)/)?.[1]) / 1024;
    /** Keeps asking the host something else until the work is done. */
    async function during(work: () => Promise<unknown>) {
      const before = memory();
      let [grown, slowest, isOver] = [0, 0, false];
      const took = timeOf(work);
      const end = () => (isOver = true);
      // The loop has to end when the work fails too. The error isn't lost, as awaiting took below
      // throws it.
      took.then(end, end);
      while (!isOver) {
        // The next request goes out only after the answer and a pause of 20 ms, so the probing
        // itself adds little load. The memory is read at the same pace, so a shorter peak can go
        // unseen.
        slowest = Math.max(slowest, await timeOf(() => client.request("local-llm:get-engine-state")));
        grown = Math.max(grown, memory() - before);
        await sleep(20);
      }
      return { took: await took, grown, slowest };
    }
    // The plain download runs outside the host, so its slowest request shows what the busy machine
    // alone does to an answer.
    const plain = await during(async () => {
      await run(process.execPath, ["-e", PLAIN_DOWNLOAD, `${hub.address}/store`, join(dataDir, "plain")]);
      await run("sha256sum", [join(dataDir, "plain")]);
    });
    // Done at the first "launching" progress. If the install request answers before that, its
    // error fails the benchmark; an answer after it changes nothing, as the promise is already
    // settled.
    const { took, grown, slowest } = await during(
      () =>
        new Promise<void>((resolve, reject) => {
          // Starting the engine is no part of it.
          client.on("local-llm:progress", ({ phase }) => phase === "launching" && resolve());
          client.request("local-llm:install", null).then(({ error }) => reject(new Error(error)), reject);
        }),
    );
    const what = `install 1 GB, checked (a plain download and sha256sum: ${plain.took.toFixed(0)} ms)`;
    const other = `the slowest other request meanwhile (beside the plain download: ${plain.slowest.toFixed(0)} ms)`;
    // The time limit follows the machine: a plain download and checksum of 2000 ms allow 2600 ms
    // for the install.
    return [
      { what, value: took, limit: 1.3 * plain.took, unit: "ms" },
      { what: "more memory in the host meanwhile", value: grown, limit: 50, unit: "MB" },
      { what: other, value: slowest, limit: 50, unit: "ms" },
    ] satisfies Figure[];
  }).finally(hub.stop);
}

const warming = (): Promise<Figure> =>
  withHost({}, async (client, dataDir) => {
    await putModel(dataDir, "tiny", tinyModel());
    const project = await makeFolder();
    // Turns the cached share into what is left to read: a share of 0.95 gives 5, within the limit
    // of 10.
    const readAnew = async (isWarmed: boolean) =>
      100 -
      100 * (await cachedShareOfFirstRequest(client, { modelId: "tiny", project: project.path, isWarmed }));
    // One after the other, with the unwarmed request first, so that it can't profit from the
    // warmed one.
    const [cold, warm] = [await readAnew(false), await readAnew(true)];
    await project.remove();
    const what = `per cent of the first prompt that isn't in the cache (without warming: ${cold.toFixed(1)})`;
    return { what, value: warm, limit: 10, unit: "" };
  });
