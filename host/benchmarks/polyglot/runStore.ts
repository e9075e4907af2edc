/*
 * Holds the benchmark runs and their cases in memory and mirrors them to disk, with one folder per
 * run that contains `run.json` and a numbered file per case. Loading puts interrupted work back
 * into a state from which it can be resumed. Later changes alter the shared objects first, then
 * start saving, tell the windows, and wait for the disk. Callers use the `Run` and `Case` objects
 * themselves as keys, so these must be changed in place and not replaced by copies. The run's
 * working files lie elsewhere, in a folder within the project.
 */
import { mkdir, readdir, rm } from "node:fs/promises";
import { basename, dirname, join, relative } from "node:path";
import {
  BENCHMARKS_FOLDER,
  type BenchmarkCase,
  type BenchmarkCaseMetrics,
  type BenchmarkCasePatch,
  type BenchmarkRun,
  type BenchmarkRunConfig,
  type BenchmarkRunStatus,
  type CaseChat,
  EXERCISES_FOLDER,
  POLYGLOT_LANGUAGES,
} from "../../../contract";
import { staysInside } from "../../disk/followLinks";
import { createSaver } from "../../storage/createSaver";
import type { KnownProjects } from "../../storage/knownProjects";
import { readWholeRecord } from "../../storage/readRecordFile";
import { replaceFile } from "../../storage/replaceFile";
import type { Fields } from "../../storage/shapes";
import { createTellUser } from "../../windows/tellUser";
import type { Windows } from "../../windows/windows";
import { isPlainName } from "./exercises";

/** One exercise of a run, which the model tries to solve. */
export interface Case {
  /**
   * Unique across all runs, since a case is looked up by this number alone.
   */
  id: number;
  language: string;
  slug: string;
  /**
   * Anything but "queued" in a case without a result means that a try has begun.
   */
  status: string;
  metrics: BenchmarkCaseMetrics;
  /**
   * How often each kind of error occurred in the current try.
   */
  errors: Record<string, number>;
  /** one for each try */
  chatIds: string[];
  /** whether it has a result, passed or failed */
  isDone: boolean;
}

/**
 * A run with its settings, after `create` has filled in defaults and limited the numbers.
 */
export interface Run {
  config: Required<BenchmarkRunConfig>;
  projectId: string;
  /** the path of the project's folder */
  project: string;
  status: BenchmarkRunStatus;
  /** the reason, if the run was paused by the host */
  pauseReason?: string;
  /**
   * Set by the first start and kept when a paused run is resumed.
   */
  startedAt?: number;
  /** whether all exercises were copied and listed as cases */
  hasCases: boolean;
  cases: Case[];
}

const CASE: Fields = {
  id: "number",
  language: "string",
  slug: "string",
  status: "string",
  metrics: {},
  errors: { "*": "number" },
  chatIds: ["string"],
};

/**
 * The cases aren't listed here, because `run.json` doesn't contain them.
 */
const RUN: Fields = {
  projectId: "string",
  project: "string",
  status: "string",
  "pauseReason?": "string",
  "startedAt?": "number",
  config: {
    runUid: "string",
    runName: "string",
    runDir: "string",
    benchmarkDir: "string",
    languages: ["string"],
    smallModels: ["string"],
    largeModels: ["string"],
    chatSessions: "number",
    docker: { containerName: "string" },
  },
};

/**
 * Turns a run into the flat row that windows get: lists become JSON text, and true and false
 * become 1 and 0.
 */
export const toRunRow = ({ config, project, status, pauseReason, startedAt }: Run): BenchmarkRun => ({
  uid: config.runUid,
  run_name: config.runName,
  suite: config.suite,
  selected_languages: JSON.stringify(config.languages),
  small_models: JSON.stringify(config.smallModels),
  large_models: JSON.stringify(config.largeModels),
  chat_sessions: config.chatSessions,
  repo_url: config.repoUrl,
  docker_container: config.docker.containerName,
  build_and_test: Number(config.buildAndTest),
  shuffle_artifacts: Number(config.shuffleArtifacts),
  benchmark_dir: config.benchmarkDir,
  run_dir: config.runDir,
  manifest_path: join(config.runDir, "manifest.json"),
  project,
  status,
  pause_reason: pauseReason,
  started_at: startedAt,
});

/**
 * Errors of `{ merge: 1, timeout: 2 }` give a `totalErrors` of 3. Without errors, the summary is
 * an empty string.
 */
export function toCaseRow({ id, language, slug, status, metrics, errors }: Case): BenchmarkCase {
  const totalErrors = Object.values(errors).reduce((sum, count) => sum + count, 0);
  return {
    id,
    language,
    status,
    problem_slug: slug,
    metrics_json: JSON.stringify(metrics),
    error_summary_json: totalErrors ? JSON.stringify({ totalErrors, errorTypes: errors }) : "",
  };
}

/**
 * A function, since each case needs its own `metrics` and `errors` objects, which are changed in
 * place. `chatIds` is left out on purpose: its length tells how many tries a case has had.
 */
export const QUEUED = (): Pick<Case, "status" | "metrics" | "errors" | "isDone"> => ({
  status: "queued",
  metrics: {},
  errors: {},
  isDone: false,
});

export const HOST_ENDED = "Vantre was ended during the run.";

/**
 * Limits a number to whole values from 1 to `most`. With a `most` of 20, 2.7 becomes 2, 50 becomes
 * 20, and 0, -4 or NaN become 1.
 */
const within = (value: number, most: number) => Math.min(Math.max(1, Math.trunc(value) || 1), most);

/**
 * Makes a new folder for a run and returns its name. An existing folder is never used, since the folder is deleted with
 * the run.
 */
async function makeRunFolder(parent: string, wanted: string): Promise<string> {
  await mkdir(parent, { recursive: true });
  for (let number = 1; ; number++) {
    const name = number === 1 ? wanted : `${wanted}-${number}`;
    // The name is reserved in any spelling of upper and lower case, so a run that wants it gets
    // the suffix "-2".
    if (name.toLowerCase() === EXERCISES_FOLDER) continue;
    try {
      // Without `recursive`, this fails if the folder exists. So looking and creating are one
      // step, and two runs can't get the same folder.
      await mkdir(join(parent, name));
      return name;
    } catch (error) {
      // Other errors, such as a missing permission, would come back for every number, and the loop
      // would never end.
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** Stores runs and their cases as files, and tells Vantre's windows about changes. */
export async function openRunStore(root: string, known: Pick<KnownProjects, "at">, windows: Windows) {
  const runs = new Map<string, Run>();
  // Keeps one saver per record. The weak keys let the savers of deleted runs go.
  const savers = new WeakMap<object, () => Promise<void>>();
  const reportDamage = createTellUser(windows);
  /** the chats of interrupted cases, whose tabs still have to be closed */
  const interruptedChats: CaseChat[] = [];
  let lastId = 0;

  // Before the first run there may be no such folder, which counts as no runs.
  for (const uid of await readdir(root).catch(() => [])) {
    const run = await readWholeRecord<Run>(join(root, uid, "run.json"), reportDamage, RUN);
    // If the id is damaged, it could name another folder, and that would be deleted with the run.
    if (run?.config.runUid !== uid) continue;
    const names = (await readdir(join(root, uid))).filter((name) => /^\d+\.json$/.test(name));
    const cases = await Promise.all(
      names.map((name) => readWholeRecord<Case>(join(root, uid, name), reportDamage, CASE)),
    );
    // Cases that couldn't be read are dropped. The order matters below, where the last case is
    // taken for the highest id.
    run.cases = cases.filter((one) => one !== undefined).sort((a, b) => a.id - b.id);
    // The host's end left this run unfinished. It waits for the user to resume it. The change is
    // in memory only, but the next load would make it again.
    if (run.status === "running") Object.assign(run, { status: "paused", pauseReason: HOST_ENDED });
    for (const one of run.cases.filter(({ isDone }) => !isDone)) {
      // The status has to be read before `QUEUED` overwrites it. A case that had begun may still
      // have an open tab for its last chat.
      const chatId = one.status !== "queued" && one.chatIds.at(-1);
      if (chatId) interruptedChats.push({ projectPath: run.project, chatId });
      Object.assign(one, QUEUED());
    }
    // If the highest stored ids are 4 in one run and 9 in another, the next case gets 10. A run
    // without cases counts as 0.
    lastId = Math.max(lastId, run.cases.at(-1)?.id ?? 0);
    runs.set(uid, run);
  }

  function save(run: Run, one?: Case): Promise<void> {
    const record = one ?? run;
    const path = join(root, run.config.runUid, `${one?.id ?? "run"}.json`);
    // `JSON.stringify` leaves out undefined values, so a run is stored without its cases. The text
    // is made when the saver asks for it, and thus has the record's state at that moment.
    const saver =
      savers.get(record) ?? createSaver(path, () => JSON.stringify({ ...record, cases: undefined }));
    savers.set(record, saver);
    return saver();
  }

  async function changeCase(run: Run, one: Case, fields: Partial<Case>): Promise<void> {
    // Happens before anything is awaited, so a caller sees the new state at once, even if it
    // doesn't wait for the disk. A failed save doesn't undo it.
    Object.assign(one, fields);
    const saved = save(run, one);
    const event = { runUid: run.config.runUid, caseId: one.id, status: one.status, caseData: toCaseRow(one) };
    // The windows are told before the case is saved, since saving fails if the disk is full.
    windows.broadcast("benchmark:case-status", event);
    await saved;
  }

  return {
    interruptedChats,
    // Newest first. The sort works on a new array, not on the map.
    all: () => [...runs.values()].sort((a, b) => b.config.runTimestamp - a.config.runTimestamp),
    get(uid: string): Run {
      const run = runs.get(uid);
      if (!run) throw new Error("There is no such benchmark run.");
      return run;
    },
    async create(given: BenchmarkRunConfig): Promise<Run> {
      const { runUid, benchmarkDir, docker } = given;
      const parent = dirname(benchmarkDir);
      // The id becomes a folder name below `root`, so it may hold no path separators and can't be
      // "..".
      if (!isPlainName(runUid) || runs.has(runUid)) throw new Error("The run needs an id of its own.");
      if (basename(parent) !== BENCHMARKS_FOLDER)
        throw new Error(`The exercises must lie in ${BENCHMARKS_FOLDER}.`);
      if (!(await staysInside(benchmarkDir, dirname(parent))))
        throw new Error(`${benchmarkDir} leads out of the project.`);
      if (!isPlainName(docker.containerName)) throw new Error("That is no name for a container.");
      if (!given.largeModels.length) throw new Error("The run names no model.");
      // "My run #1" becomes "My-run--1". An empty name is replaced by the first 8 characters of
      // the id.
      const runName = await makeRunFolder(
        parent,
        given.runName.replace(/[^\w-]/g, "-") || runUid.slice(0, 8),
      );
      // The corrected fields must follow the spread, or the given ones would win. Repeated and
      // unsupported languages are dropped. A `maxAttempts` of 0 or none becomes 3, and 50 becomes
      // 10.
      const config = {
        ...given,
        runName,
        wantedName: given.runName,
        runDir: join(parent, runName),
        languages: [...new Set(given.languages)].filter((one) => POLYGLOT_LANGUAGES.includes(one)),
        chatSessions: within(given.chatSessions, 20),
        maxAttempts: within(given.maxAttempts || 3, 10),
        activateChatTab: given.activateChatTab === true,
        repoUrl: given.repoUrl ?? "",
      };
      const { id: projectId, folder: project } = known.at(dirname(parent));
      const run: Run = { config, projectId, project, status: "queued", hasCases: false, cases: [] };
      await replaceFile(toRunRow(run).manifest_path, JSON.stringify(config, null, 2));
      await mkdir(join(root, runUid), { recursive: true });
      // The run is listed only after it was stored, so one that can't be saved never shows up. Its
      // cases are added when it's started.
      await save(run);
      runs.set(runUid, run);
      return run;
    },
    async change(
      run: Run,
      fields: Partial<Pick<Run, "status" | "pauseReason" | "startedAt" | "hasCases">>,
    ): Promise<void> {
      // Fields given as undefined are copied too. That is how a new start clears the old
      // `pauseReason`.
      Object.assign(run, fields);
      const saved = save(run);
      const { status } = run;
      windows.broadcast("benchmark:run-status", { runUid: run.config.runUid, status, ts: Date.now() });
      await saved;
    },
    /** Corrects the run's paths after its project's folder was renamed. */
    async follow(run: Run, project: string): Promise<void> {
      const { runDir, benchmarkDir } = run.config;
      const inProject = (path: string) => join(project, relative(run.project, path));
      // Both paths are worked out against the old `run.project`, so that may be replaced only
      // afterwards. With a move from `/a/old` to `/a/new`, `/a/old/x/run` becomes `/a/new/x/run`.
      Object.assign(run.config, { runDir: inProject(runDir), benchmarkDir: inProject(benchmarkDir) });
      run.project = project;
      await save(run);
    },
    async addCase(run: Run, language: string, slug: string): Promise<Case> {
      if (!run.config.languages.includes(language) || !isPlainName(slug))
        throw new Error("That is no exercise.");
      // An exercise appears once per run. So listing can be repeated after it was broken off, and
      // running an exercise again finds its existing case.
      const known = run.cases.find((one) => one.language === language && one.slug === slug);
      if (known) return known;
      const one: Case = { id: ++lastId, language, slug, chatIds: [], ...QUEUED() };
      run.cases.push(one);
      await save(run, one);
      return one;
    },
    changeCase,
    // Metrics that the patch doesn't name are kept: `{ outerAttempt: 2 }` added to `{ maxAttempts:
    // 3 }` leaves both.
    patchCase: (run: Run, one: Case, { status = one.status, metrics }: BenchmarkCasePatch) =>
      changeCase(run, one, { status, metrics: { ...one.metrics, ...metrics } }),
    // The run must have been stopped before, or a case still at work could write into the folders
    // again.
    async remove(run: Run): Promise<void> {
      const { runDir } = run.config;
      // If the record is damaged, it could name any folder of the disk. So only a folder in `BENCHMARKS_FOLDER` is
      // deleted.
      if (basename(dirname(runDir)) === BENCHMARKS_FOLDER)
        await rm(runDir, { recursive: true, force: true, maxRetries: 3 });
      // The record goes last. If deleting the run's folder fails, the run stays listed and can be
      // removed again.
      await rm(join(root, run.config.runUid), { recursive: true, force: true, maxRetries: 3 });
      runs.delete(run.config.runUid);
    },
  };
}

export type RunStore = Awaited<ReturnType<typeof openRunStore>>;
