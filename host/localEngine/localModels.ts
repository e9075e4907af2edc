import { join } from "node:path";
import type { LocalEngineSnapshot, LocalEngineState, LocalHardwareProfile } from "../../contract";
import { findProgram } from "../system/findProgram";
import { selectModels } from "./catalogue";
import { openModelFiles } from "./modelFiles";
import { readProfile } from "./profile";

const PROGRAM = process.platform === "win32" ? "llama-server.exe" : "llama-server";

/** Finds the user's `llama-server`. It searches at each call, so that nobody has to restart after installing it. */
export function findEngineProgram(dataDir: string): { path: string; isThere: boolean } {
  const named = process.env.VANTRE_LLAMA_SERVER;
  const own = join(dataDir, "engine", PROGRAM);
  const found = findProgram(named ? [named] : [own, PROGRAM]);
  return { path: found ?? (named || own), isThere: found !== null };
}

type Activity = Pick<LocalEngineSnapshot, "install" | "engine" | "prewarm">;

export const STOPPED: LocalEngineState = { status: "stopped", modelId: null };
const NO_ACTIVITY: Activity = {
  install: { phase: "idle", files: [] },
  engine: STOPPED,
  prewarm: { status: "idle" },
};

export type LocalModels = ReturnType<typeof openLocalModels>;

/**
 * Lists the models that this computer can run, and the installed ones. Every window of Vantre asks for them
 * at its start, so this file doesn't load the engine's code.
 */
export function openLocalModels(dataDir: string) {
  const files = openModelFiles(dataDir);
  let asked: Promise<LocalHardwareProfile> | undefined;
  const getProfile = () => (asked ??= readProfile());
  const getSelection = async () => selectModels((await getProfile()).memoryBytes, await files.presentBytes());

  async function getState(activity = () => NO_ACTIVITY): Promise<LocalEngineSnapshot> {
    const [profile, selection, installed, disk] = await Promise.all([
      getProfile(),
      getSelection(),
      files.installed(),
      files.freeBytes().then(
        (freeBytes) => ({ freeBytes }),
        () => undefined,
      ),
    ]);
    const { isThere: engineBinaryAvailable, path: engineBinaryPath } = findEngineProgram(dataDir);
    return { profile, selection, installed, disk, engineBinaryAvailable, engineBinaryPath, ...activity() };
  }

  return { files, getProfile, getSelection, getState };
}
