/*
 * Gathers what this computer can run and has installed into one snapshot, without starting an
 * engine. The hardware is read at most once per `createMachine` call and shared by the returned
 * functions, while installed models, free space and the engine's program are looked up again for
 * each snapshot. A caller with a running engine passes `activity` to add its state; otherwise the
 * snapshot shows everything as idle.
 */
import { join } from "node:path";
import type { LocalEngineSnapshot, LocalEngineState, LocalHardwareProfile } from "../../contract";
import { findProgram } from "../system/findProgram";
import { selectModels } from "./catalogue";
import { openModelFiles } from "./modelFiles";
import { readProfile } from "./profile";

const PROGRAM = process.platform === "win32" ? "llama-server.exe" : "llama-server";

/** Looked for anew each time, so that nobody has to restart after getting it. */
export function findEngineProgram(dataDir: string): { path: string; isThere: boolean } {
  const named = process.env.VANTRE_LLAMA_SERVER;
  const own = join(dataDir, "engine", PROGRAM);
  // A path in the variable is the only candidate, with no fallback to the data folder. An empty
  // variable counts as unset.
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

export type Machine = ReturnType<typeof createMachine>;

/** What this computer can run and has installed. Every window asks that, whether or not an engine is used. */
export function createMachine(dataDir: string) {
  const files = openModelFiles(dataDir);
  // Keeps the promise, not its result, so that `getState` and `getSelection` share one reading
  // even when they ask at the same time.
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
    // `activity` is called after all the waiting, so its part of the snapshot is the newest.
    return { profile, selection, installed, disk, engineBinaryAvailable, engineBinaryPath, ...activity() };
  }

  return { files, getProfile, getSelection, getState };
}
