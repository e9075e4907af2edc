import type { CodeMapBuild, CodeMapCurationFailure, CodeMapPhase, ModelPreset } from "../../contract";
import { ModelCallError } from "../models/modelCall";
import type { MapData } from "./graph/mapData";
import { inBatches } from "./inBatches";
import { askForText } from "./naming/askForText";
import { NAMING_TASK, nameAreas } from "./naming/nameAreas";
import { findNamingModel } from "./naming/namingModel";
import type { Spending } from "./naming/spending";
import type { MapPlace, MapServices } from "./services";
import { draftPath, type MapState, type StoredMap } from "./storedMap";
import { codeMapTasks } from "./threadTasks";

export interface Build {
  services: MapServices;
  spending: Spending;
  place: MapPlace;
  stored: StoredMap;
  kind: CodeMapBuild["kind"];
  signal: AbortSignal;
  /** the project's files, if the search for changes has already listed them */
  sources?: { files: string[]; unread: string[] };
  /** returns whether files have changed since the last call */
  takeChanges(): boolean;
  report(progress: Partial<CodeMapBuild>): void;
  /** replaces the map that the user sees with the new one and its names */
  publish(data: MapData, change?: Partial<MapState>): Promise<void>;
}

/** Thrown when the model that names the map's areas has cost as much as the user allows for a day. */
export class LimitReached extends Error {}

export class NamingFailed extends Error {
  readonly failure: CodeMapCurationFailure;

  constructor(cause: unknown, { provider, model }: ModelPreset) {
    super(cause instanceof Error ? cause.message : String(cause));
    const status = cause instanceof ModelCallError ? cause.details.status : 0;
    const kind =
      status === 401 || status === 403 ? "auth" : status === 402 || status === 429 ? "quota" : "other";
    this.failure = { kind, provider, model };
  }
}

/** The part of the progress bar for each phase. */
const SHARES: Record<CodeMapPhase, [number, number]> = {
  discovering: [0, 0.02],
  extracting: [0.02, 0.35],
  linking: [0.35, 0.38],
  clustering: [0.38, 0.4],
  curating: [0.4, 0.99],
  saving: [0.99, 1],
};

/** Starts a phase. The returned function reports which share of the phase is done. */
function enter({ signal, report }: Build, phase: CodeMapPhase) {
  signal.throwIfAborted();
  const [from, to] = SHARES[phase];
  const began = Date.now();
  report({ phase, fraction: from, etaSeconds: null });
  return (share: number, more?: Partial<CodeMapBuild>) =>
    report({
      fraction: from + (to - from) * share,
      etaSeconds: Math.round((((Date.now() - began) / 1000) * (1 - share)) / share),
      ...more,
    });
}

/**
 * Builds or updates a project's code map, which shows the areas of the code and how they are connected. Each step
 * stores its results, so a paused build continues when this runs again.
 */
export async function runBuild(build: Build): Promise<void> {
  const { services, place, stored, kind } = build;
  let files = await readProject(build, build.sources);
  if (kind === "full" && build.takeChanges()) {
    build.report({ catchingUp: true });
    files = await readProject(build);
    build.report({ catchingUp: false });
  }
  enter(build, "linking");
  const graph = await services.threads.run(codeMapTasks.linkSources, place.root, place.store, files);
  enter(build, "clustering");
  const data = await services.threads.run(codeMapTasks.makeMap, place.store, graph, draftPath(place.store));

  if (kind === "update") {
    // The map shows its new links at once. Only new areas have to wait for a name.
    await build.publish(data);
    if (!stored.state.content.curated || data.areas.every(({ id }) => stored.names.content[id])) return;
  }
  const outcome = await curate(build, data);
  enter(build, "saving");
  await build.publish(data, { curationReason: null, curationFailure: null, namingSkipped: null, ...outcome });
}

async function readProject(build: Build, found?: Build["sources"]): Promise<string[]> {
  const { services, place, stored, signal } = build;
  enter(build, "discovering");
  const { files, unread } =
    found ??
    (await services.threads.run(
      codeMapTasks.findSources,
      place.root,
      place.store,
      stored.state.content.since,
    ));
  const tell = enter(build, "extracting");
  const total = files.length;
  let read = 0;
  build.report({ total, completed: total - unread.length });
  await inBatches(unread, { size: 100, atOnce: 3 }, async (batch) => {
    signal.throwIfAborted();
    await services.threads.run(codeMapTasks.readSources, place.root, place.store, batch);
    read += batch.length;
    tell(read / unread.length, { completed: total - unread.length + read });
  });
  return files;
}

/** Lets a model name the areas of the map. */
async function curate(build: Build, { areas }: MapData): Promise<Partial<MapState>> {
  const { services, spending, stored, signal } = build;
  const { curated, byUser } = stored.state.content;
  const limit = () => services.settings.preferences().codeMapSettings.dailyLimitUsd;
  const tell = enter(build, "curating");
  const { preset, unusable = null } = await findNamingModel(services, signal);
  if (!preset) return curated ? { namingSkipped: { helper: unusable } } : { curationReason: "no_provider" };
  if (!byUser && limit() <= 0) return curated ? {} : { curationReason: "budget_exhausted" };

  stored.draftNames.content = { ...stored.names.content, ...stored.draftNames.content };
  await nameAreas({
    areas,
    names: stored.draftNames.content,
    onlyNew: build.kind === "update",
    async ask(material) {
      signal.throwIfAborted();
      if (!byUser && spending.today() >= limit()) throw new LimitReached();
      const { text, cost } = await askForText(services.callModel, {
        preset,
        task: NAMING_TASK,
        material,
        signal,
      });
      if (!byUser) await spending.add(cost);
      return text;
    },
    async onProgress(share) {
      await stored.draftNames.save();
      tell(share);
    },
  }).catch((error) => {
    throw error instanceof LimitReached ? error : new NamingFailed(error, preset);
  });
  return { curated: true };
}
