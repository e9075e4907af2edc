/*
 * Holds a project's map in memory along with its stored state, and decides when a build may run.
 * Requests, the first showing and quiet periods after file changes all lead to `start`, which
 * hands callbacks to `runBuild` and ends in `end`, directly or through `fail`. The field `running`
 * is the lock: it is set when a build starts and cleared when it ends. `isUnsure` records changes
 * that a build or check may have missed, and keeps `changed` from being cleared too early. Results
 * reach the window through `tell`.
 */
import { isDeepStrictEqual } from "node:util";
import { type CodeMapBuild, type CodeMapCode, type CodeMapStatus, LogCategory } from "../../contract";
import { rename } from "../storage/rename";
import type { MapData } from "./graph/mapData";
import { MapView } from "./MapView";
import type { Spending } from "./naming/spending";
import { type Build, LimitReached, NamingFailed, runBuild } from "./runBuild";
import type { MapPlace, MapServices } from "./services";
import { draftPath, type MapState, mapPath, NO_MAP, openStoredMap, type StoredMap } from "./storedMap";
import { codeMapTasks } from "./threadTasks";

export const QUIET_MS = 5000;
/**
 * A build that reports nothing for this long is shown as stalled.
 */
const STALL_MS = 15_000;
const TELL_PAUSE_MS = 250;

/**
 * Builds the code map of one project, which shows how the source files are connected. Updates the map after changes,
 * and reports the status. Only one build runs at a time.
 */
export class ProjectMap {
  /**
   * Missing until a stored map is read or a build publishes one. It stays in place during a
   * rebuild, so the old map remains usable.
   */
  view?: MapView;
  /** source files that changed since the map was made */
  readonly changed = new Set<string>();
  onStatus: (status: CodeMapStatus) => void = () => {};
  private running?: { stop: AbortController; ended: Promise<void> };
  /** whether files may have changed since the last build read them */
  private isUnsure = false;
  private wasShown = false;
  private quiet?: NodeJS.Timeout;
  private stall?: NodeJS.Timeout;
  private telling?: NodeJS.Timeout;

  private constructor(
    private readonly services: MapServices,
    private readonly spending: Spending,
    readonly place: MapPlace,
    readonly stored: StoredMap,
  ) {}

  static async open(services: MapServices, spending: Spending, place: MapPlace): Promise<ProjectMap> {
    const stored = await openStoredMap(place.store);
    const map = new ProjectMap(services, spending, place, stored);
    const { builtAtIso, build, since, byUser } = map.state;
    const data = builtAtIso
      ? await services.threads.run(codeMapTasks.readMap, mapPath(place.store))
      : undefined;
    // If the state names a finished map but its file gives no data, the state starts afresh and
    // keeps only `since` and `byUser`.
    if (data) map.view = new MapView(data, stored.names.content);
    else if (builtAtIso) stored.state.content = { ...NO_MAP, since, byUser };
    // `end` replaces "building" in the state, so finding it here means that the program stopped
    // during the build. `show` then continues it.
    if (build?.state === "building" && map.state.build)
      map.state.build = { ...build, state: "paused", pauseReason: "interrupted", resumable: true };
    return map;
  }

  /**
   * Read anew on each use, since `open` can replace the whole content object.
   */
  private get state(): MapState {
    return this.stored.state.content;
  }

  /**
   * An empty name counts as unnamed, and a missing entry as pending. For three areas with the
   * names "UI", "" and no entry, `unnamedComponents` and `pendingComponents` are both 1. Maps that
   * aren't curated report 0 for both.
   */
  status(): CodeMapStatus {
    const { brokenBy, since: _since, byUser: _byUser, ...state } = this.state;
    const names = (state.curated && this.view?.data.areas.map(({ id }) => this.view?.names[id])) || [];
    const withoutMap = this.running ? "building" : "empty";
    return {
      ...state,
      health: !this.view ? withoutMap : brokenBy === "update" ? "degraded" : "ready",
      ...(this.view && brokenBy === "full" ? { healthReasonCode: "rebuild_failed" } : {}),
      unnamedComponents: names.filter((named) => named?.name === "").length,
      freshness: { stale: this.changed.size > 0, pendingComponents: names.filter((named) => !named).length },
    };
  }

  /** Called when a window of Vantre shows the map. No build starts before that, so that a project opens quickly. */
  show(): void {
    if (this.wasShown) return;
    this.wasShown = true;
    const { build, byUser } = this.state;
    if (this.running) return;
    // Only an interrupted build continues by itself. One that was paused by the user or the budget
    // waits for `resume`.
    if (build?.state === "paused" && build.pauseReason === "interrupted") this.start(build.kind, byUser);
    else if (this.view) void this.update();
    else if (!build && this.services.settings.preferences().codeMapSettings.autoBuild)
      this.start("full", false);
  }

  rebuild(): CodeMapCode | undefined {
    if (this.running) return "ALREADY_BUILDING";
    this.state.since = Date.now();
    // Drops the names drafted by an unfinished build. `resume` keeps them.
    this.stored.draftNames.content = {};
    this.start("full", true);
    return undefined;
  }

  resume(): CodeMapCode | undefined {
    if (this.running) return "ALREADY_BUILDING";
    if (!this.state.build?.resumable) return "NOTHING_TO_RESUME";
    this.start(this.state.build.kind, true);
    return undefined;
  }

  /**
   * Waits until the build has really ended. Returns false if nothing was running, or if the build
   * finished or failed before the stop took effect.
   */
  async stop(): Promise<boolean> {
    const { running } = this;
    running?.stop.abort();
    await running?.ended;
    return Boolean(running) && this.state.build?.state === "paused";
  }

  /** Called when files of the project have changed. `paths` is empty if it isn't known which ones. */
  noteChanges(paths: string[]): void {
    if (!this.view && !this.running) return;
    const wasStale = this.changed.size > 0;
    for (const path of paths) this.changed.add(path);
    this.isUnsure = true;
    // Only the first changed file turns the map stale, so later ones needn't be told.
    if (!wasStale && paths.length > 0) this.tell();
    // Each change restarts the wait: after changes at 0 and 3 seconds, the update comes at 8
    // seconds.
    clearTimeout(this.quiet);
    this.quiet = setTimeout(() => void this.update(), QUIET_MS).unref();
  }

  /** Whether an update may start. It mustn't replace an unfinished rebuild that the user can resume. */
  private mayUpdate(): boolean {
    const { build } = this.state;
    return (
      this.wasShown && Boolean(this.view) && !this.running && !(build?.resumable && build.kind === "full")
    );
  }

  private async update(): Promise<void> {
    if (!this.mayUpdate()) return;
    // Cleared before the files are listed, so that a change during the listing sets it again and
    // `changed` is kept.
    this.isUnsure = false;
    const { root, store } = this.place;
    // If this fails, an update is started anyway. It lists the files again, and reports the error if that fails too.
    const sources = await this.services.threads
      .run(codeMapTasks.findSources, root, store, 0)
      .catch(() => undefined);
    // A rebuild may have started while the thread was listing the files.
    if (!this.mayUpdate()) return;
    // After a failed update, another one is tried even if no file has changed.
    if (!sources || sources.hasChanged || this.state.brokenBy === "update")
      return this.start("update", false, sources);
    if (!this.isUnsure) this.changed.clear();
    this.tell();
  }

  /**
   * Callers must have checked `running`. The state is saved before the build begins, so that the
   * next start of the program can recognize an interrupted build.
   */
  private start(kind: CodeMapBuild["kind"], byUser: boolean, sources?: Build["sources"]): void {
    const stop = new AbortController();
    const build: CodeMapBuild = {
      state: "building",
      kind,
      resumable: false,
      phase: "discovering",
      fraction: 0,
      completed: null,
      total: null,
      etaSeconds: null,
      stalled: false,
      catchingUp: false,
    };
    Object.assign(this.state, { build, byUser, curationFailure: null });
    // Given `sources` were listed after `update` cleared the flag, so changes noted since then
    // must stay on record. Without them, the build lists the files itself.
    if (!sources) this.isUnsure = false;
    const { services, spending, place, stored } = this;
    const ended = Promise.all([stored.state.save(), stored.draftNames.save()])
      .then(() =>
        runBuild({
          services,
          spending,
          place,
          stored,
          kind,
          sources,
          signal: stop.signal,
          takeChanges: () => this.takeChanges(),
          report: (progress) => this.report(progress),
          publish: (data, change) => this.publish(data, change),
        }),
      )
      .then(
        () => this.end({ state: "done", fraction: 1 }, { brokenBy: null }),
        (error) => this.fail(kind, error, stop.signal.aborted),
      );
    // Promise callbacks run later, so `end` can't clear this field before it is set.
    this.running = { stop, ended };
    this.tell();
  }

  /**
   * Reading also clears the flag, so the build hears of the same changes only once.
   */
  private takeChanges(): boolean {
    const { isUnsure } = this;
    this.isUnsure = false;
    return isUnsure;
  }

  private report(progress: Partial<CodeMapBuild>): void {
    const { build } = this.state;
    if (!build) return;
    this.state.build = { ...build, stalled: false, ...progress };
    clearTimeout(this.stall);
    // The timer's own report has `stalled` set and starts no new timer. The next real report
    // clears the mark.
    if (!progress.stalled) this.stall = setTimeout(() => this.report({ stalled: true }), STALL_MS).unref();
    // A new phase is told at once. Other progress shares one timer, which further reports don't
    // postpone.
    if (progress.phase) this.tell();
    else this.telling ??= setTimeout(() => this.tell(), TELL_PAUSE_MS).unref();
  }

  private async publish(data: MapData, change: Partial<MapState> = {}): Promise<void> {
    const { names, draftNames, state } = this.stored;
    // Drafted names win over stored ones. Names of areas that the new map lacks are dropped.
    const known = { ...names.content, ...draftNames.content };
    const kept = Object.fromEntries(data.areas.flatMap(({ id }) => (known[id] ? [[id, known[id]]] : [])));
    const hasNewNames = !isDeepStrictEqual(kept, names.content);
    const isNew = hasNewNames || data.digest !== this.view?.data.digest;
    // Comes before the changes in memory, so that the old map and names stay if the move fails.
    // Data that the view already holds needs no move.
    if (data !== this.view?.data) await rename(draftPath(this.place.store), mapPath(this.place.store));
    names.content = kept;
    draftNames.content = {};
    this.view = new MapView(data, kept);
    // The build time changes only if the names or the map's digest differ.
    Object.assign(this.state, change, isNew && { builtAtIso: new Date().toISOString() });
    if (!this.isUnsure) this.changed.clear();
    await Promise.all([hasNewNames && names.save(), draftNames.save(), state.save()]);
  }

  private fail(kind: CodeMapBuild["kind"], error: unknown, wasStopped: boolean): Promise<void> {
    // After a stop, whatever error the build ends with counts as a pause by the user.
    if (wasStopped || error instanceof LimitReached)
      return this.end({ state: "paused", pauseReason: wasStopped ? "user" : "budget", resumable: true });
    this.services.log.warn(LogCategory.GRAPH, "The map of {} wasn't finished: {}", this.place.root, error);
    // `brokenBy` isn't set here, since the areas themselves are usable without names.
    if (error instanceof NamingFailed)
      return this.end(
        { state: "failed", resumable: true },
        { curationReason: "failed", curationFailure: error.failure },
      );
    // The window must show this failure. For a map whose areas already have names (`curated`), it shows a failure only
    // if `resumable` is false. For any other map, it does so only if `resumable` is true.
    return this.end({ state: "failed", resumable: !this.state.curated }, { brokenBy: kind });
  }

  private async end(outcome: Partial<CodeMapBuild>, change?: Partial<MapState>): Promise<void> {
    clearTimeout(this.stall);
    const build = { ...this.state.build, etaSeconds: null, stalled: false, catchingUp: false, ...outcome };
    Object.assign(this.state, change, { build });
    this.running = undefined;
    // Changes during the build couldn't start an update. This starts the quiet wait for them, and
    // must follow the clearing of `running`.
    if (this.isUnsure) this.noteChanges([]);
    await this.stored.state
      .save()
      .catch((error) => this.services.log.warn(LogCategory.GRAPH, "A map's state wasn't stored: {}", error));
    this.tell();
  }

  private tell(): void {
    // The status told now includes what a delayed report would have said.
    clearTimeout(this.telling);
    this.telling = undefined;
    this.onStatus(this.status());
  }
}
