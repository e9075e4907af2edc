/*
 * Keeps a results view in step with the host: a hook loads the runs, loads the cases of the
 * selected run and applies status events to both. Selecting another run re-runs one effect, which
 * clears the cases and the log, loads afresh and subscribes again. Case events are collected
 * briefly and merged in one go, while run events trigger a reload. User actions go through one
 * wrapper that marks the hook as busy and reloads the runs afterwards.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { type BenchmarkCase, type BenchmarkRun, caseChatTitle, NO_WINDOW } from "../../../contract";
import { getChatRegistryStore, getChatStorage, getCurrentTabStoreActions } from "../../chat";
import { getHostErrorMessage } from "../../core";
import { formatTime, type Translate, useTranslation } from "../../i18n";
import { BenchmarkClient } from "../BenchmarkClient";
import { readManifest } from "../readManifest";
import { PROMPTING, type ShownCase, toShownCase } from "./caseStatus";
import { readList, runName } from "./formats";

const MERGE_MS = 100;

const LOG_WORDS: Record<string, string> = {
  ...Object.fromEntries(PROMPTING.map((status) => [status, "sending to llm"])),
  awaiting_build: "building",
  preparing: "building",
  running: "started",
  testing: "started",
  chat_completed: "chat completed",
  passed: "finished",
};

/**
 * A model list that is empty or can't be parsed is left out. With small_models '["a","b"]' and no
 * large ones, the subject "test: x" gives " (test: x, small: a, b)".
 */
function logSuffix(subject: string, run: BenchmarkRun): string {
  const models = (size: string, json: string) =>
    readList(json).length ? `, ${size}: ${readList(json).join(", ")}` : "";
  return ` (${subject}${models("small", run.small_models)}${models("large", run.large_models)})`;
}

/**
 * A Map keeps the place of a key that is set again, so updated cases don't jump in the list and
 * new ones go to the end. If one id occurs twice in the updates, the later one wins.
 */
function merged(cases: ShownCase[], updates: BenchmarkCase[]): ShownCase[] {
  const byId = new Map(cases.map((one) => [one.id, one]));
  for (const update of updates) byId.set(update.id, toShownCase(update));
  return [...byId.values()];
}

/** Why a run was paused without the user. */
const pauseReason = ({ pause_reason, project }: BenchmarkRun, t: Translate): string | undefined =>
  pause_reason === NO_WINDOW ? t("settings:benchmarkResults.openProject", { project }) : pause_reason;

/** Starts the run again, deletes the old one after that, and returns the new run's uid. */
async function restart(run: BenchmarkRun, t: Translate): Promise<string> {
  const { wantedName, maxAttempts, activateChatTab } = await readManifest(run);
  const runUid = crypto.randomUUID();
  await BenchmarkClient.createRun({
    runName: wantedName || run.run_name || "Restarted Run",
    runUid,
    runTimestamp: Date.now(),
    suite: run.suite,
    languages: readList(run.selected_languages),
    smallModels: readList(run.small_models),
    largeModels: readList(run.large_models),
    benchmarkDir: run.benchmark_dir,
    runDir: run.run_dir,
    chatSessions: run.chat_sessions,
    docker: { containerName: run.docker_container },
    repoUrl: run.repo_url,
    buildAndTest: run.build_and_test === 1,
    shuffleArtifacts: run.shuffle_artifacts === 1,
    maxAttempts,
    activateChatTab,
  });
  try {
    await BenchmarkClient.resumeRun(runUid);
    // Resuming can succeed and still leave the run paused, so the run is read back. A pause reason
    // counts as a failure: the new run is deleted and the old one stays.
    const obstacle = pauseReason((await BenchmarkClient.getRun(runUid)).run, t);
    if (obstacle) throw new Error(obstacle);
  } catch (error) {
    await BenchmarkClient.deleteRun(runUid);
    throw error;
  }
  await BenchmarkClient.deleteRun(run.uid);
  return runUid;
}

/** Opens the chat of a case. Returns false if the project has none. */
export async function openCaseChat(project: string, run: BenchmarkRun, one: BenchmarkCase): Promise<boolean> {
  const title = caseChatTitle(run, one);
  const chat = (await getChatStorage(project).getAllChats()).find((each) => each.title === title);
  const tabs = getCurrentTabStoreActions();
  if (!chat || !tabs) return false;
  // A chat whose tab is closed has to be reopened through the registry; one that is open only
  // needs to become active.
  if (!tabs.getState().tabs.some(({ id }) => id === chat.id))
    return getChatRegistryStore(project).getState().reopenChat(chat.id);
  tabs.setActiveTabId(chat.id);
  return true;
}

/** The runs stored by the host, and the cases of the selected one with live updates. */
export function useBenchmarkResults(autoSelectUid: string | undefined) {
  const { t } = useTranslation();
  const [runs, setRuns] = useState<BenchmarkRun[]>([]);
  const [selectedUid, setSelectedUid] = useState(autoSelectUid);
  const [cases, setCases] = useState<ShownCase[]>([]);
  const [statusLog, setStatusLog] = useState<{ key: string; text: string }[]>([]);
  const [isProcessing, setIsProcessing] = useState(false);
  const [restartError, setRestartError] = useState("");
  const selectedRun = runs.find(({ uid }) => uid === selectedUid);
  const shownRun = useRef(selectedRun);
  // The ref lets the event callbacks below read the latest run. As a dependency of their effect,
  // selectedRun would clear the log and subscribe again whenever the runs are reloaded.
  shownRun.current = selectedRun;

  // A failed load keeps the previous list and doesn't reject, so act can await this without a
  // catch.
  const loadRuns = useCallback(() => BenchmarkClient.getRuns().then(setRuns, () => {}), []);
  useEffect(() => void loadRuns(), [loadRuns]);

  useEffect(() => {
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let pending: BenchmarkCase[] = [];
    async function loadCases(): Promise<void> {
      const detail = selectedUid && (await BenchmarkClient.getRun(selectedUid).catch(() => null));
      // Drops a failed load, and an answer that arrives after the selection has changed.
      if (!detail || !isCurrent) return;
      // The loaded cases include everything that earlier events reported.
      pending = [];
      setCases(detail.cases.map(toShownCase));
    }
    function note(
      text: string,
      subject: (run: BenchmarkRun) => string,
      most: number,
      time = Date.now(),
    ): void {
      const run = shownRun.current;
      const suffix = run ? logSuffix(subject(run), run) : "";
      const line = {
        key: crypto.randomUUID(),
        text: `${formatTime(time)} • ${text}${suffix}`,
      };
      // Newest lines come first. The limit of the current call applies to the whole log: with 150
      // lines present, a run event cuts them to 100, while a case event lets them grow to 200.
      setStatusLog((lines) => [line, ...lines].slice(0, most));
    }
    setStatusLog([]);
    setCases([]);
    void loadCases();

    BenchmarkClient.onRunStatus(({ runUid, status, ts }) => {
      if (!selectedUid) setSelectedUid(runUid);
      void loadRuns();
      if (runUid !== selectedUid) return;
      void loadCases();
      note(`run ${status}`, (run) => `test: ${runName(run)}`, 100, ts);
    });
    BenchmarkClient.onCaseStatus(({ runUid, status, caseData }) => {
      // With nothing selected, the first event selects its run. This callback still sees the old
      // selection and returns below; the effect then runs again and loads the cases.
      if (!selectedUid) setSelectedUid(runUid);
      if (runUid !== selectedUid) return;
      note(LOG_WORDS[status] ?? status, () => `artifact: ${caseData?.problem_slug ?? "unknown"}`, 200);
      if (!caseData) return void loadCases();
      pending.push(caseData);
      // Further events don't restart the timer. With many chats, they come so often that it would never run out.
      timer ??= setTimeout(() => {
        timer = undefined;
        const updates = pending.splice(0);
        setCases((before) => merged(before, updates));
      }, MERGE_MS);
    });
    BenchmarkClient.onRunDeleted((deleted) => {
      setRuns((all) => all.filter(({ uid }) => uid !== deleted));
      setSelectedUid((uid) => (uid === deleted ? undefined : uid));
    });
    return () => {
      isCurrent = false;
      // Updates still waiting belong to the previous selection and must not be merged into the
      // next one's cases.
      clearTimeout(timer);
      BenchmarkClient.offRunStatus();
      BenchmarkClient.offCaseStatus();
      BenchmarkClient.offRunDeleted();
    };
  }, [selectedUid, loadRuns]);

  // Failures of the work are swallowed here, so an action that wants to show its error has to
  // handle it itself, as restartRun does. The busy flag is cleared only after the runs are
  // reloaded.
  async function act(work: () => Promise<unknown>): Promise<void> {
    setIsProcessing(true);
    setRestartError("");
    await work().catch(() => {});
    await loadRuns();
    setIsProcessing(false);
  }

  return {
    runs,
    selectedRun,
    cases,
    statusLog,
    isProcessing,
    restartError,
    setSelectedUid,
    pauseOrResume: ({ uid, status }: BenchmarkRun) =>
      act(() => (status === "running" ? BenchmarkClient.pauseRun(uid) : BenchmarkClient.resumeRun(uid))),
    deleteRun: ({ uid }: BenchmarkRun) => act(() => BenchmarkClient.deleteRun(uid)),
    restartRun: (run: BenchmarkRun) =>
      act(() => restart(run, t).then(setSelectedUid, (error) => setRestartError(getHostErrorMessage(error)))),
  };
}

export type BenchmarkResults = ReturnType<typeof useBenchmarkResults>;
