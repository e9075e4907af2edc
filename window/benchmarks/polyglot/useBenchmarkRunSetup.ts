/*
 * Holds the form for a run, prepares the machine and starts the run. The form lives in the
 * component, with a copy in the module for the next opening. The set-up lives in a store under its
 * project, so its steps can report progress after the component is gone. A run can start once the
 * set-up has succeeded or an earlier one is found, and a language and a large model are chosen.
 */
import { useRef, useState } from "react";
import { create } from "zustand";
import { BENCHMARKS_FOLDER } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { BenchmarkClient } from "../BenchmarkClient";
import { useOfferedModels } from "../offeredModels";
import { benchmarkFolder, EXERCISES_ADDRESS, SETUP_STEPS } from "./setupSteps";
import { appendOutput, useRequirements } from "./useRequirements";

export type StepStatus = "running" | "ok" | "failed";

const DEFAULT_FORM = {
  selectedBenchmark: "",
  selectedLanguages: ["javascript"],
  selectedSmallModel: "",
  selectedLargeModel: "",
  parallelChats: 4,
  maxAttempts: 3,
  activateChatTab: false,
  buildAndTest: true,
  shuffleArtifacts: false,
};
export type RunForm = typeof DEFAULT_FORM;

/** Kept for the next run, which is usually similar. */
let lastForm = DEFAULT_FORM;

const NO_SETUP = {
  setupState: "idle" as "idle" | "running" | "success" | "failed",
  setupStepStatus: {} as Record<string, StepStatus | undefined>,
  setupLog: "",
  showSetupLogs: true,
};
type Setup = typeof NO_SETUP;

/** The set-up of each project. It takes minutes, and goes on while the settings are closed. */
const useSetups = create<Record<string, Setup | undefined>>(() => ({}));

/** The form for a run, and the steps that prepare the machine for it. */
export function useBenchmarkRunSetup(project: string) {
  const { names: modelOptions } = useOfferedModels();
  const [chosen, setChosen] = useState(lastForm);
  const [typed, setTyped] = useState<{ name: string; insteadOf: string }>();
  const setup = useSetups((setups) => setups[project]) ?? NO_SETUP;
  const [isStarting, setIsStarting] = useState(false);
  const [startError, setStartError] = useState("");
  const [repoUrl, setRepoUrl] = useState(EXERCISES_ADDRESS);
  const jobs = useRef<string[]>([]);
  const [requirements, requirementActions] = useRequirements(
    project,
    repoUrl,
    chosen.selectedBenchmark === "aider_polyglot",
  );

  // Replaces a model that is no longer offered: first by one whose name matches the pattern, then
  // by the first in the list, then by an empty name. The stored choice stays as it was, so it
  // applies again when its model returns.
  const offered = (name: string) =>
    modelOptions.includes(name)
      ? name
      : (modelOptions.find((one) => /qwen.*32b/i.test(one)) ?? modelOptions[0] ?? "");
  const form = {
    ...chosen,
    selectedSmallModel: offered(chosen.selectedSmallModel),
    selectedLargeModel: offered(chosen.selectedLargeModel),
  };
  const { selectedSmallModel: small, selectedLargeModel: large, parallelChats, maxAttempts } = form;
  // For example, "My.Model" with 4 parallel chats and 3 attempts gives "my-model-P4-M3". Without a
  // large model the proposal is empty.
  const proposal =
    large && `${large.replace(/[^a-z0-9]/gi, "-").toLowerCase()}-P${parallelChats}-M${maxAttempts}`;
  // A typed name is kept until the values change from which a name is proposed.
  const basis = `${small}\n${proposal}`;
  // Setting state while rendering makes React render again at once. It can't loop, because the
  // typed name is then gone.
  if (typed && typed.insteadOf !== basis) setTyped(undefined);
  const testName = typed?.name ?? proposal;

  // Works from the store's latest state, so quick successive outputs don't overwrite each other.
  // The store merges the result, which leaves other projects untouched.
  const changeSetup = (changeIn: (setup: Setup) => Partial<Setup>) =>
    useSetups.setState(({ [project]: before = NO_SETUP }) => ({
      [project]: { ...before, ...changeIn(before) },
    }));

  async function handleSetupRequirements(): Promise<void> {
    const print = (text: string) =>
      changeSetup(({ setupLog }) => ({ setupLog: appendOutput(setupLog, text) }));
    const say = (line: string) =>
      changeSetup(({ setupLog: log }) => ({
        setupLog: `${log}${log && !log.endsWith("\n") ? "\n" : ""}${line}\n`,
      }));
    // Comes before the first wait, so the button is disabled at once and the earlier log and marks
    // are gone.
    changeSetup(() => ({ ...NO_SETUP, setupState: "running" }));
    // Stops commands left from an earlier attempt and empties the list. A kill that fails doesn't
    // prevent the new set-up.
    await Promise.allSettled(jobs.current.splice(0).map((id) => window.bgcmdAPI.kill(id)));
    for (const step of SETUP_STEPS) {
      const mark = (status: StepStatus) =>
        changeSetup(({ setupStepStatus }) => ({
          setupStepStatus: { ...setupStepStatus, [step.id]: status },
        }));
      mark("running");
      say(step.begins);
      try {
        await step.run({ project, repoUrl, print, onJob: (id) => jobs.current.push(id) });
      } catch (error) {
        mark("failed");
        say(`Setup failed during ${step.during}. ${getHostErrorMessage(error)}`);
        // The later steps need the earlier ones, so they aren't tried and keep no status.
        return changeSetup(() => ({ setupState: "failed" }));
      }
      mark("ok");
      say(step.ends);
    }
    changeSetup(() => ({ setupState: "success", showSetupLogs: false }));
  }

  async function handleRunBenchmark(onRunStarted: (uid: string) => void): Promise<void> {
    const runUid = crypto.randomUUID();
    // The name becomes a folder name, so slashes, dots and spaces must go: "a b/c" becomes
    // "a-b-c".
    const runName = testName.replace(/[^\w-]/g, "-");
    setIsStarting(true);
    setStartError("");
    try {
      await BenchmarkClient.createRun({
        runName,
        runUid,
        runTimestamp: Date.now(),
        suite: "polyglot",
        languages: form.selectedLanguages,
        smallModels: [small],
        largeModels: [large],
        benchmarkDir: benchmarkFolder(project),
        runDir: `${project}/${BENCHMARKS_FOLDER}/${runName}`,
        chatSessions: parallelChats,
        docker: { containerName: "polyglot-runner" },
        repoUrl,
        maxAttempts,
        activateChatTab: form.activateChatTab,
        buildAndTest: form.buildAndTest,
        shuffleArtifacts: form.shuffleArtifacts,
      });
      await BenchmarkClient.updateRunStatus(runUid, "running", { startedAt: Date.now() });
      onRunStarted(runUid);
    } catch (error) {
      setStartError(getHostErrorMessage(error));
    } finally {
      setIsStarting(false);
    }
  }

  // An earlier set-up is still valid if its image and exercises exist.
  const { setupState } = setup;
  // After a failed set-up, or during one, the earlier check no longer counts.
  const isSetUp = setupState === "success" || (setupState === "idle" && requirements.requirementsPassed);
  return [
    {
      ...form,
      ...requirements,
      repoUrl,
      testName,
      modelOptions,
      ...setup,
      isSetUp,
      isStarting,
      startError,
    },
    {
      change: (fields: Partial<RunForm>) => {
        // Builds on the form of this render, so fields that change together belong in one call.
        lastForm = { ...chosen, ...fields };
        setChosen(lastForm);
      },
      setTestName: (name: string) => setTyped({ name, insteadOf: basis }),
      ...requirementActions,
      setRepoUrl,
      setShowSetupLogs: (showSetupLogs: boolean) => changeSetup(() => ({ showSetupLogs })),
      // A failing step is handled inside and doesn't reject, so the check follows a failed set-up
      // too.
      handleSetupRequirements: () => handleSetupRequirements().then(requirementActions.runCheck),
      handleRunBenchmark,
      canRunBenchmark: isSetUp && form.selectedLanguages.length > 0 && large !== "",
    },
  ] as const;
}
