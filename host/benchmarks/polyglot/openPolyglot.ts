import { setMaxListeners } from "node:events";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import {
  type BenchmarkCasePatch,
  type BenchmarkRunStatus,
  BUILDER_IMAGE,
  type CaseChat,
  LogCategory,
  NO_WINDOW,
  PROMPT_FAILED,
} from "../../../contract";
import type { Caller } from "../../channels";
import { staysInside } from "../../disk/followLinks";
import { replaceFile } from "../../storage/replaceFile";
import { assertImage } from "../docker";
import type { BenchmarkNeeds } from "../needs";
import { createCaseChats, NoWindow } from "./caseChats";
import { copyExercises } from "./exercises";
import { exercisesOf, runCase } from "./runCase";
import { type Case, HOST_ENDED, openRunStore, QUEUED, type Run } from "./runStore";
import { TransientTrouble } from "./transientTrouble";

/** The state of a benchmark run while any of its cases is being worked on. A case is one exercise for the model. */
interface Work {
  cancel: AbortController;
  busy: Map<Case, Promise<void>>;
  /** set while the exercises are being copied and listed as cases */
  listing?: Promise<void>;
  /** how many times in a row a case was broken off by trouble that may soon be over */
  troubles: number;
}

/** Failures that would soon happen again, such as a rejected API key, an empty account or a usage limit (429). */
const LASTING = new RegExp(`^${PROMPT_FAILED}Error 4(0[1-3]|29)\\b`);

const shuffled = <T>(list: T[]): T[] =>
  list
    .map((item) => ({ item, place: Math.random() }))
    .sort((a, b) => a.place - b.place)
    .map(({ item }) => item);

/**
 * Runs a benchmark in which a model solves programming exercises in several languages. Each exercise is a case of the
 * run, and is solved in a chat of its own. One of Vantre's windows must show the project, since it conducts these
 * chats.
 */
export async function openPolyglot(needs: BenchmarkNeeds & { scratchRoot: string }) {
  const { known, windows, projects, chats, log } = needs;
  const store = await openRunStore(join(needs.dataDir, "benchmarks", "runs"), known, windows);
  const caseChats = createCaseChats(needs);
  const works = new Map<Run, Work>();

  const pauseBecause = (run: Run) => async (error: Error) => {
    log.error(LogCategory.BENCHMARK, "Run {} paused: {}", run.config.runName, error);
    const pauseReason = error instanceof NoWindow ? NO_WINDOW : error.message;
    // On a full disk the status can't be stored, but the host's next start pauses unfinished runs anyway.
    await store.change(run, { status: "paused", pauseReason }).catch(() => {});
  };

  /**
   * Throws if no window shows the project, or if the image for the containers is missing. This is checked before each
   * case, since the model's work on it costs money.
   */
  async function assertReady({ project, config }: Run): Promise<void> {
    if (!caseChats.pagesOf(project).length) throw new NoWindow();
    if (config.buildAndTest) await assertImage(BUILDER_IMAGE);
  }

  async function listCases(run: Run, signal: AbortSignal): Promise<void> {
    const found: [language: string, slug: string][] = [];
    for (const language of run.config.languages) {
      if (signal.aborted) return;
      for (const slug of await copyExercises(run.config.benchmarkDir, language, exercisesOf(run, language)))
        found.push([language, slug]);
    }
    for (const one of run.config.shuffleArtifacts ? shuffled(found) : found) await store.addCase(run, ...one);
    await store.change(run, { hasCases: true });
  }

  /** Returns the case with the fewest tries, so that a failing one doesn't hold up the others. */
  const nextCase = ({ cases }: Run, { busy }: Work): Case | undefined =>
    cases
      .filter((one) => one.status === "queued" && !busy.has(one))
      .reduce<Case | undefined>(
        (first, one) => (first && first.chatIds.length <= one.chatIds.length ? first : one),
        undefined,
      );

  /**
   * Works on a case until it has a result. If the work is broken off, for example by a lost connection, the
   * case is queued again. If the next try would probably fail too, the run is paused.
   */
  async function work(run: Run, one: Case, current: Work): Promise<void> {
    const { signal } = current.cancel;
    try {
      await assertReady(run);
      await runCase({ ...needs, store, caseChats }, run, one, signal);
      current.troubles = 0;
    } catch (error) {
      const isTransient = error instanceof TransientTrouble && ++current.troubles <= run.config.chatSessions;
      // The case is queued before the run is paused, since the user may resume a paused run at once.
      const queued = store.changeCase(run, one, QUEUED()).catch(() => {});
      if (!signal.aborted && !isTransient) await pauseBecause(run)(error as Error);
      await queued;
    }
  }

  /** Starts as many cases as the run may work on at once, and ends the run when all cases are done. */
  function goOn(run: Run, current: Work): void {
    const { busy, cancel } = current;
    if (current.listing || cancel.signal.aborted) return;
    while (run.status === "running" && busy.size < run.config.chatSessions) {
      const one = nextCase(run, current);
      if (!one) break;
      const ended = work(run, one, current).then(() => {
        busy.delete(one);
        goOn(run, current);
      });
      busy.set(one, ended);
    }
    if (busy.size) return;
    works.delete(run);
    if (run.hasCases && run.cases.every(({ isDone }) => isDone))
      store.change(run, { status: run.cases.length ? "completed" : "error" }).catch(pauseBecause(run));
  }

  async function pause(run: Run, pauseReason?: string): Promise<void> {
    if (run.status === "running") await store.change(run, { status: "paused", pauseReason });
  }

  async function start(run: Run, startedAt = Date.now()): Promise<void> {
    const obstacle = await assertReady(run).catch((error: Error) => error);
    // Throws if the run was deleted meanwhile.
    store.get(run.config.runUid);
    if (works.get(run)?.cancel.signal.aborted) throw new Error("The run is being stopped.");
    if (obstacle) return pauseBecause(run)(obstacle);
    const current: Work = works.get(run) ?? { cancel: new AbortController(), busy: new Map(), troubles: 0 };
    current.troubles = 0;
    // Each running case adds a listener to this signal. Node would take many listeners for a memory leak and print a
    // warning, so the limit is removed.
    setMaxListeners(0, current.cancel.signal);
    works.set(run, current);
    const fields = {
      status: "running",
      pauseReason: undefined,
      startedAt: run.startedAt ?? startedAt,
    } as const;
    const saved = store.change(run, fields);
    if (!run.hasCases)
      current.listing ??= listCases(run, current.cancel.signal)
        .catch(pauseBecause(run))
        .then(() => {
          current.listing = undefined;
          goOn(run, current);
        });
    goOn(run, current);
    await saved;
  }

  async function stop(run: Run, reason?: string): Promise<void> {
    const work = works.get(run);
    work?.cancel.abort();
    await Promise.all([pause(run, reason), work?.listing, ...(work?.busy.values() ?? [])]);
    if (works.get(run) === work) works.delete(run);
  }

  function findCase(caseId: number): [Run, Case] {
    for (const run of store.all()) {
      const one = run.cases.find(({ id }) => id === caseId);
      if (one) return [run, one];
    }
    throw new Error("There is no such case.");
  }

  return {
    store,
    async runsFor({ windowId }: Caller): Promise<Run[]> {
      const project = projects.of(windowId);
      for (const run of store.all())
        if (project && run.projectId === project.id && run.project !== project.folder)
          await store.follow(run, project.folder);
      return store.all();
    },
    start,
    pause,
    stop,
    setStatus: (run: Run, status: BenchmarkRunStatus, startedAt?: number) =>
      status === "running" ? start(run, startedAt) : store.change(run, { status }),
    async updateCase(caseId: number, patch: BenchmarkCasePatch): Promise<void> {
      const [run, one] = findCase(caseId);
      // A window may still send reports about a cancelled case. They are ignored.
      if (!works.get(run)?.busy.has(one) || one.isDone || one.status === "queued") return;
      if (patch.status !== "failed") return store.patchCase(run, one, patch);
      const reason = patch.metrics?.error?.replace(/^Error: /, "") ?? "The prompt failed.";
      const failure = LASTING.test(reason) ? new Error(reason) : new TransientTrouble(reason);
      caseChats.answer(one.chatIds.at(-1), failure);
    },
    /**
     * Called when a window has loaded and can receive events. Closes the tabs of cases that were running when their
     * window was closed or reloaded, or when the host ended.
     */
    pageListens(page: Caller): void {
      const { interruptedChats } = store;
      const isOfPage = ({ projectPath }: CaseChat) =>
        caseChats.pagesOf(projectPath).some(({ pageId }) => pageId === page.pageId);
      for (const chat of interruptedChats.filter(isOfPage)) {
        windows.send(page, "benchmark:close-tab", { ...chat, forceClose: true });
        interruptedChats.splice(interruptedChats.indexOf(chat), 1);
      }
    },
    chatIsReady: (chatId: string) => caseChats.answer(chatId),
    promptIsDone: (caseId: number) => caseChats.answer(findCase(caseId)[1].chatIds.at(-1)),
    async runAgain(run: Run, language: string, slug: string): Promise<void> {
      const one = await store.addCase(run, language, slug);
      if (!works.get(run)?.busy.has(one)) await store.changeCase(run, one, QUEUED());
      await start(run);
    },
    async writeArtifact({ config: { runDir } }: Run, relativePath: string, content: string): Promise<void> {
      const path = join(runDir, relativePath);
      if (!(await staysInside(path, runDir))) throw new Error("That path leaves the run's folder.");
      await mkdir(dirname(path), { recursive: true });
      await replaceFile(path, content);
    },
    async remove(run: Run): Promise<void> {
      await stop(run);
      const projectPath = run.project;
      for (const chatId of run.cases.flatMap(({ chatIds }) => chatIds)) {
        for (const page of caseChats.pagesOf(projectPath))
          windows.send(page, "benchmark:close-tab", { projectPath, chatId, forceClose: true });
        // If the project no longer exists, its chats can't be removed. The run is deleted all the same.
        await chats.remove(known.get(run.projectId), chatId).catch(() => {});
      }
      await store.remove(run);
      for (const page of caseChats.pagesOf(projectPath))
        windows.send(page, "benchmark:refresh-chat-registry", { projectPath });
      windows.broadcast("benchmark:run-deleted", run.config.runUid);
    },
    close: () => Promise.all([...works.keys()].map((run) => stop(run, HOST_ENDED))),
  };
}
