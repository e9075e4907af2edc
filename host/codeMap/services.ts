/*
 * Defines what the code map takes from the rest of the program, and where each project's map is
 * kept. A project becomes a place: its real folder, plus a store folder named by a digest of the
 * project's id. The check for saved facts takes that store path.
 */
import { access, realpath } from "node:fs/promises";
import { join } from "node:path";
import type { HostModels } from "../models/hostModels";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import type { KnownProjects, Project } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import type { Threads } from "../threads/threads";
import { digestOf } from "./digestOf";

export interface MapServices {
  dataDir: string;
  known: KnownProjects;
  threads: Threads;
  settings: Pick<Settings, "preferences">;
  vault: Pick<Vault, "providerKey" | "failure">;
  hostModels: HostModels;
  callModel: CallModel;
  log: Pick<Log, "warn">;
}

export interface MapPlace {
  /** the project's real path */
  root: string;
  /** the folder for the project's code map; it's in the program's data folder, not in the project */
  store: string;
}

export const mapsFolder = (dataDir: string): string => join(dataDir, "code-maps");

export async function placeOf(
  { dataDir }: Pick<MapServices, "dataDir">,
  project: Project,
): Promise<MapPlace> {
  // Rejects if the project's folder doesn't exist, so the caller gets no place for it.
  const root = await realpath(project.folder);
  return { root, store: join(mapsFolder(dataDir), digestOf(project.id)) };
}

/**
 * Any error counts as no facts: a missing store gives false, and the promise doesn't reject.
 */
export const hasFacts = (store: string): Promise<boolean> =>
  access(join(store, "facts.json")).then(
    () => true,
    () => false,
  );
