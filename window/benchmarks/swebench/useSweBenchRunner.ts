/*
 * Holds the state and actions with which the settings view runs benchmark sessions. Model choices,
 * the instance selection and evaluation results come from their own hooks, and this code combines
 * them with the Docker and workspace status. Starting works through the selection in batches: the
 * sessions of a batch are prepared together, then their windows are opened one after another.
 * Progress and the session list live in a store outside the component, so a running start can go
 * on updating them after it unmounts.
 */
import { useCallback, useEffect, useState } from "react";
import { create } from "zustand";
import type {
  DockerStatus,
  ModelProvider,
  PreparationProgress,
  ReasoningEffort,
  SweBenchInstance,
  SweBenchSessionInfo,
  SweBenchWorkspaceConfig,
  SweBenchWorkspaceStats,
} from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { useOfferedModels } from "../offeredModels";
import { useEvaluations } from "./useEvaluations";
import { useInstancePicker } from "./useInstancePicker";

const api = () => window.hostAPI.sweBench;

const DEFAULT_CHOICES = {
  parallelSessions: 1,
  maxAgentTurns: 50,
  autoCloseOnComplete: false,
  selectedModel: "",
  reasoningEffort: "medium" as ReasoningEffort,
};

/**
 * Returns undefined if the model takes no reasoning effort. The first provider that offers the
 * name decides; one whose name contains both "OpenAI" and "Anthropic" counts as "anthropic".
 */
function reasoningTypeOf(providers: ModelProvider[], name: string) {
  const provider = providers.find(({ models }) => models.some((model) => model.name === name));
  if (!provider?.models.find((model) => model.name === name)?.supportsReasoningEffort) return undefined;
  if (provider.name.includes("Cerebras") && /qwen/i.test(name)) return "qwen";
  return provider.name.includes("OpenAI") && !provider.name.includes("Anthropic") ? "openai" : "anthropic";
}

function useChoices() {
  const { providers, names: modelOptions } = useOfferedModels();
  const [choices, setChoices] = useState(DEFAULT_CHOICES);
  // A chosen model that is no longer offered is replaced while rendering, without changing the
  // stored choice, so it applies again if the model comes back. The replacement is the first name
  // that matches the pattern, or else the first of all.
  const selectedModel = modelOptions.includes(choices.selectedModel)
    ? choices.selectedModel
    : (modelOptions.find((name) => /claude|gpt-4|opus|sonnet/i.test(name)) ?? modelOptions[0] ?? "");
  const reasoningType = reasoningTypeOf(providers, selectedModel);
  const levels: ReasoningEffort[] = reasoningType === "openai" ? ["high", "medium", "low"] : ["on", "off"];
  const usual: ReasoningEffort = reasoningType === "openai" ? "medium" : "on";
  // Keeps the effort within the levels of the model. The default "medium" stays for "openai", but
  // becomes "on" for the other types, whose levels are only "on" and "off". A model without
  // reasoning gets undefined.
  const reasoningEffort =
    reasoningType && (levels.includes(choices.reasoningEffort) ? choices.reasoningEffort : usual);
  const change = (fields: Partial<typeof choices>) => setChoices((before) => ({ ...before, ...fields }));
  // The derived values must follow the spread, because they replace the stored selectedModel and
  // reasoningEffort.
  return { ...choices, modelOptions, selectedModel, reasoningType, levels, reasoningEffort, change };
}

/** Kept while the window is open: with many instances, starting them goes on after the settings are closed. */
const useSessions = create(() => ({
  isStartingSession: false,
  preparingInstances: new Map<string, PreparationProgress>(),
  activeSessions: [] as SweBenchSessionInfo[],
}));
const setPreparing = (preparingInstances: Map<string, PreparationProgress>) =>
  useSessions.setState({ preparingInstances });
/**
 * A failed request leaves the last known list in place and never rejects, so callers can await it
 * without handling errors.
 */
const refreshSessions = () =>
  api()
    .getSessions()
    .then(
      (activeSessions) => useSessions.setState({ activeSessions }),
      () => {},
    );

export function useSweBenchRunner() {
  const [error, setError] = useState("");
  /** undefined while Docker is being checked */
  const [dockerStatus, setDockerStatus] = useState<DockerStatus>();
  const [workspace, setWorkspace] = useState<SweBenchWorkspaceConfig & { stats?: SweBenchWorkspaceStats }>();
  const sessions = useSessions();
  const picker = useInstancePicker(setError);
  const choices = useChoices();

  const evaluations = useEvaluations(refreshSessions);
  const checkDocker = useCallback(async () => {
    setDockerStatus(undefined);
    const failed = (failure: unknown) => ({
      available: false,
      running: false,
      error: getHostErrorMessage(failure),
    });
    setDockerStatus(await api().checkDocker().catch(failed));
  }, []);
  const loadWorkspaceConfig = useCallback(async () => {
    const config = await api().getWorkspaceConfig();
    // Set twice so that the configuration shows at once, while the statistics are still being
    // gathered.
    setWorkspace(config);
    setWorkspace({ ...config, stats: await api().getWorkspaceStats() });
  }, []);
  useEffect(() => {
    void Promise.allSettled([checkDocker(), loadWorkspaceConfig(), refreshSessions()]);
    // Events of sessions that another window has started arrive here too, and are ignored.
    return window.hostAPI.on("swe-bench:session-progress", (_event, { instanceId, step, progress }) => {
      const all = useSessions.getState().preparingInstances;
      if (all.has(instanceId)) setPreparing(new Map(all).set(instanceId, { step, progress }));
    });
  }, [checkDocker, loadWorkspaceConfig]);

  // Turns a failure into the displayed error and still resolves, so the steps after it run in both
  // cases.
  const attempt = (what: string, work: () => Promise<unknown>) =>
    work().catch((failure) => setError(`Failed to ${what}: ${getHostErrorMessage(failure)}`));

  async function startBatch(batch: SweBenchInstance[]): Promise<void> {
    const {
      selectedModel: modelName,
      maxAgentTurns,
      reasoningEffort,
      autoCloseOnComplete,
      parallelSessions,
    } = choices;
    const options = { modelName, maxAgentTurns, reasoningEffort, autoCloseOnComplete, parallelSessions };
    setPreparing(
      new Map(batch.map(({ instance_id }) => [instance_id, { step: "Preparing...", progress: 0 }])),
    );
    // The single promises are kept, because Promise.all gives no results if one fails, and the
    // cleanup needs the ids of those that succeeded, including ones that finish later.
    const preparing = batch.map((instance) => api().prepareSession(instance, options));
    const prepared = await Promise.all(preparing).catch((failure) => {
      // Ends the other sessions, for which no window will open.
      for (const one of preparing)
        one.then(({ sessionId }) => api().endSession(sessionId)).then(refreshSessions, () => {});
      throw failure;
    });
    for (const { sessionId } of prepared) {
      // Shows the session at once: the next one may wait for it to end, and the user must be able to end it.
      await refreshSessions();
      await api().openSessionWindow(sessionId);
    }
  }

  async function startSelectedSessions(): Promise<void> {
    // Taken from all instances rather than the filtered ones, so selected instances start even if
    // a filter hides them.
    const waiting = picker.instances.filter(({ instance_id }) => picker.selected.includes(instance_id));
    useSessions.setState({ isStartingSession: true });
    setError("");
    await attempt("start sessions", async () => {
      // Each splice shortens the waiting list: five instances with two parallel sessions make
      // batches of 2, 2 and 1. The number must be at least 1, or the list would never get shorter.
      while (waiting.length) await startBatch(waiting.splice(0, choices.parallelSessions));
      // Reached only if every batch was started. After a failure the whole selection stays.
      picker.setSelected([]);
    });
    await refreshSessions();
    useSessions.setState({ isStartingSession: false, preparingInstances: new Map() });
  }

  const isDockerReady = dockerStatus?.available === true && dockerStatus.running;
  return {
    ...evaluations,
    ...sessions,
    picker,
    choices,
    error,
    dockerStatus,
    isDockerReady,
    workspace,
    canRunBenchmark:
      isDockerReady &&
      picker.selected.length > 0 &&
      choices.selectedModel !== "" &&
      !sessions.isStartingSession,
    checkDocker,
    startSelectedSessions,
    endSession: (sessionId: string) =>
      attempt("end session", () => api().endSession(sessionId).then(refreshSessions)),
    openWorkspaceInFinder: () =>
      api()
        .openWorkspaceInFinder()
        .catch(() => {}),
    selectWorkspaceDirectory: () =>
      attempt("change workspace", async () => {
        const folder = await api().selectWorkspaceDirectory();
        // Without a chosen folder nothing changes. Otherwise the configuration is read again after
        // the move.
        if (folder)
          await api().changeWorkspaceDirectory(folder, { migrateExisting: true }).then(loadWorkspaceConfig);
      }),
  };
}

export type SweBenchRunner = ReturnType<typeof useSweBenchRunner>;
