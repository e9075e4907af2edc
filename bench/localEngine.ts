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
    const plain = await timeOf(async () => {
      await run(process.execPath, ["-e", PLAIN_DOWNLOAD, `${hub.address}/store`, join(dataDir, "plain")]);
      await run("sha256sum", [join(dataDir, "plain")]);
    });
    const memory = () =>
      Number(readFileSync(`/proc/${pid}/status`, "utf8").match(/VmRSS:\s*(\d+)/)?.[1]) / 1024;
    const before = memory();
    let [most, slowest, took] = [before, 0, 0];
    const start = performance.now();
    // Starting the engine is no part of it.
    client.on("local-llm:progress", ({ phase }) => {
      if (phase === "launching" || phase === "failed") took ||= performance.now() - start;
    });
    const installed = client.request("local-llm:install", null);
    while (!took) {
      slowest = Math.max(slowest, await timeOf(() => client.request("local-llm:get-engine-state")));
      most = Math.max(most, memory());
      await sleep(20);
    }
    const { error } = await installed;
    if (error) throw new Error(error);
    const what = `install 1 GB, checked (a plain download and sha256sum: ${plain.toFixed(0)} ms)`;
    return [
      { what, value: took, limit: 1.3 * plain, unit: "ms" },
      { what: "more memory in the host meanwhile", value: most - before, limit: 50, unit: "MB" },
      { what: "the slowest other request meanwhile", value: slowest, limit: 50, unit: "ms" },
    ] satisfies Figure[];
  }).finally(hub.stop);
}

const warming = (): Promise<Figure> =>
  withHost({}, async (client, dataDir) => {
    await putModel(dataDir, "tiny", tinyModel());
    const project = await makeFolder();
    const readAnew = async (isWarmed: boolean) =>
      100 -
      100 * (await cachedShareOfFirstRequest(client, { modelId: "tiny", project: project.path, isWarmed }));
    const [cold, warm] = [await readAnew(false), await readAnew(true)];
    await project.remove();
    const what = `per cent of the first prompt that isn't in the cache (without warming: ${cold.toFixed(1)})`;
    return { what, value: warm, limit: 10, unit: "" };
  });
