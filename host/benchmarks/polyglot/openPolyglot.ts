import { setMaxListeners } from "node:events";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { type BenchmarkCasePatch, type BenchmarkRunStatus, LogCategory } from "../../../contract";
import { staysInside } from "../../files/disk/followLinks";
import { replaceFile } from "../../storage/replaceFile";
import type { BenchmarkNeeds } from "../needs";
import { createCaseChats } from "./caseChats";
import { copyExercises } from "./exercises";
import { exercisesOf, runCase } from "./runCase";
import { type Case, openRunStore, QUEUED, type Run } from "./runStore";

/** The work on a run, for as long as any of its cases is under way. */
interface Work {
  cancel: AbortController;
  busy: Map<Case, Promise<void>>;
  /** copies the exercises */
  listing?: Promise<void>;
}

const shuffled = <T>(list: T[]): T[] =>
  list
    .map((item) => ({ item, place: Math.random() }))
    .sort((a, b) => a.place - b.place)
    .map(({ item }) => item);

export async function openPolyglot(needs: BenchmarkNeeds) {
  const { windows, chats, log } = needs;
  const store = await openRunStore(join(needs.dataDir, "benchmarks", "runs"), windows);
  const caseChats = createCaseChats(needs);
  const works = new Map<Run, Work>();

  const fail = (run: Run) => async (error: unknown) => {
    log.error(LogCategory.BENCHMARK, "Run {} failed: {}", run.config.runName, error);
    await store.change(run, { status: "error" }).catch(() => {});
  };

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

  /** Begins as many cases as there are free places, and notices the run's end. */
  function goOn(run: Run, work: Work): void {
    const { busy, cancel } = work;
    if (work.listing || cancel.signal.aborted) return;
    for (const one of run.cases) {
      if (run.status !== "running" || busy.size >= run.config.chatSessions) break;
      if (one.status !== "queued" || busy.has(one)) continue;
      const ended = runCase({ ...needs, store, caseChats }, run, one, cancel.signal)
        .then((canGoOn) => (canGoOn ? undefined : pause(run)))
        .catch(fail(run))
        .then(() => {
          busy.delete(one);
          goOn(run, work);
        });
      busy.set(one, ended);
    }
    if (busy.size) return;
    works.delete(run);
    if (run.status === "error") return;
    if (run.cases.every(({ isDone }) => isDone))
      store.change(run, { status: run.cases.length ? "completed" : "error" }).catch(fail(run));
    else pause(run).catch(fail(run));
  }

  async function pause(run: Run): Promise<void> {
    if (run.status === "running") await store.change(run, { status: "paused" });
  }

  async function start(run: Run, startedAt = Date.now()): Promise<void> {
    if (works.get(run)?.cancel.signal.aborted) throw new Error("The run is being stopped.");
    const work: Work = works.get(run) ?? { cancel: new AbortController(), busy: new Map() };
    // Every case under way listens.
    setMaxListeners(0, work.cancel.signal);
    works.set(run, work);
    const again = run.cases.filter((one) => !one.isDone && one.status !== "queued" && !work.busy.has(one));
    const saved = Promise.all([
      ...again.map((one) => store.changeCase(run, one, QUEUED())),
      store.change(run, { status: "running", startedAt: run.startedAt ?? startedAt }),
    ]);
    if (!run.hasCases)
      work.listing ??= listCases(run, work.cancel.signal)
        .catch(fail(run))
        .then(() => {
          work.listing = undefined;
          goOn(run, work);
        });
    goOn(run, work);
    await saved;
  }

  async function stop(run: Run): Promise<void> {
    const work = works.get(run);
    work?.cancel.abort();
    await Promise.all([pause(run), work?.listing, ...(work?.busy.values() ?? [])]);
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
    start,
    pause,
    stop,
    setStatus: (run: Run, status: BenchmarkRunStatus, startedAt?: number) =>
      status === "running" ? start(run, startedAt) : store.change(run, { status }),
    async updateCase(caseId: number, patch: BenchmarkCasePatch): Promise<void> {
      const [run, one] = findCase(caseId);
      // A window may still report on a case that was cancelled.
      if (!works.get(run)?.busy.has(one) || one.isDone || one.status === "queued") return;
      if (patch.status !== "failed") return store.patchCase(run, one, patch);
      caseChats.answer(one.chatIds.at(-1), new Error(patch.metrics?.error ?? "The prompt failed."));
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
        // The project may be gone, and the run must still be deletable.
        await chats.remove(projectPath, chatId).catch(() => {});
      }
      await store.remove(run);
      for (const page of caseChats.pagesOf(projectPath))
        windows.send(page, "benchmark:refresh-chat-registry", { projectPath });
      windows.broadcast("benchmark:run-deleted", run.config.runUid);
    },
    close: () => Promise.all([...works.keys()].map(stop)),
  };
}
