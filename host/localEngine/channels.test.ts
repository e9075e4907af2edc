/*
 * Checks whether a model that was just downloaded may take the engine from chats. Each case sends
 * an install that the user agreed to, and changes the list of working chats once the download
 * reports progress. The broadcast phases show whether a launch followed.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import type { LocalInstallProgress } from "../../contract";
import { startHub } from "../../tests/support/engine";
import { localEngineChannels } from "./channels";
import { openLocalModels } from "./localModels";

afterEach(() => vi.unstubAllEnvs());

it.each([
  ["starts a downloaded model if the user gave up the working chats for it", ["a"], ["a"], true],
  ["only installs it if a chat has begun to work meanwhile", [], ["b"], false],
  ["only installs it if another chat works than the one given up", ["a"], ["b"], false],
])("%s", async (_what, before, after, starts) => {
  const dataDir = await mkdtemp(join(tmpdir(), "local-engine-"));
  const hub = await startHub(Buffer.from("GGUF"));
  vi.stubEnv("HF_ENDPOINT", hub.address);
  // Node stands in for the engine: it refuses the engine's flags and ends at once.
  vi.stubEnv("VANTRE_LLAMA_SERVER", process.execPath);
  let working = before;
  const phases: string[] = [];
  const localModels = openLocalModels(dataDir);
  const { requests } = localEngineChannels({
    dataDir,
    localModels,
    windows: {
      broadcast(channel: string, { phase }: LocalInstallProgress) {
        if (channel !== "local-llm:progress") return;
        phases.push(phase);
        // The install request noted the agreed chats before this point. In the third case it noted
        // "a", and now finds "b" working, so it doesn't launch.
        if (phase === "downloading") working = after;
      },
    },
    agent: { working: () => working.map((chatId) => ({ chatId, preset: {} })) },
    localServers: { runsEngine: () => true, engines: new Map() },
    ending: { before() {} },
  } as unknown as Parameters<typeof localEngineChannels>[0]);
  try {
    await requests["local-llm:install"]({} as never, "qwen3-4b", true);
    expect(phases).toContain("downloading");
    // Node ends at once as the engine, so "ready" is never reached. The install then resolves with
    // the phase "failed" instead of throwing.
    expect(phases.includes("launching")).toBe(starts);
    expect(await localModels.files.installed()).toHaveLength(1);
  } finally {
    await hub.stop();
    await rm(dataDir, { recursive: true });
  }
});
