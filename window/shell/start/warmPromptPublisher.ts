/*
 * Prepares the prompt and tool inputs that a new chat on the local engine would begin with, and
 * hands them to the engine through `window.localLlmAPI`. Changes in the project, skills and global
 * stores start timers, either one debounced timer or a burst of three, and both kinds end in
 * `publish`. The events carry no data but a reason for the log: `buildWarmPrompt` reads the stores
 * afresh when a timer fires. `publish` compares the result with what it last sent, so repeated
 * triggers are cheap for the engine.
 */
import type { WarmPrompt } from "../../../contract";
import { buildPreset } from "../../catalogue";
import { buildRequestLLMExtras } from "../../context";
import {
  type GlobalState,
  getErrorMessage,
  getProjectStorageItem,
  getProjectStoreState,
  LogCategory,
  logger,
  subscribeToProjectStoreChanges,
  useGlobalStore,
} from "../../core";
import { buildAgenticSystemPrompt, isStudioPromptKey, systemPromptKeyFor } from "../../engine";
import { isSkillSearchMode, useSkillsStore } from "../../extensions";
import { findLocalEngineProvider, isSameLocalServer, useLocalEngineStore } from "../../models";

/** The settings that affect a request's prompt or tools. */
const INPUTS = [
  "enableGitHubIssueCreation",
  "enableDAGOrchestration",
  "autoCommitEnabled",
  "enableWebSearch",
  "enableGraphAugmentation",
  "subagentModelMode",
  "subagentModelPreset",
  "selectedMergeModelPreset",
  "providers",
  "providerApiKeys",
  "mediaRejections",
  "workspaceMode",
] as const satisfies (keyof GlobalState)[];

/**
 * Each new change restarts this wait, so three settings switched within a second lead to one
 * build, 1.5 seconds after the last of them.
 */
const QUIET_MS = 1500;
/** The contents of the prompt arrive gradually after a project is opened, so the prompt is built several times. */
const BURST_MS = [1500, 4000, 10_000];

const hasLocalModel = ({ providers }: GlobalState) =>
  Boolean(findLocalEngineProvider(providers)?.models.length);

/**
 * Sends the local engine the part with which every new chat's first request begins. The engine processes this
 * part in advance.
 */
export function startWarmPromptPublisher(): void {
  // What was last sent, as JSON. It is set after `setWarmPrompt` has resolved, so when that call
  // rejects, the next trigger tries again with the same contents.
  let lastKey: string | undefined;
  let isPublishing = false;
  let debounce: number | undefined;
  let bursts: number[] = [];

  async function publish(reason: string): Promise<void> {
    // Builds never overlap, so an older prompt can't overtake a newer one. A trigger that comes
    // during a build is dropped, not queued.
    if (isPublishing) return;
    isPublishing = true;
    try {
      const warm = await buildWarmPrompt(reason);
      // The reason is left out of the key. Otherwise a prompt that hasn't changed would be sent
      // again whenever another kind of event asks for it.
      const key = JSON.stringify([warm?.prompt, warm?.toolInputs]);
      if (!warm || key === lastKey) return;
      await window.localLlmAPI?.setWarmPrompt(warm);
      lastKey = key;
      logger.info(
        LogCategory.CHAT,
        `[local-llm] Published warm prompt (${warm.prompt.length} chars, ${reason})`,
      );
    } catch (error) {
      logger.warn(
        LogCategory.CHAT,
        `[local-llm] Failed to publish warm prompt (${reason}): {}`,
        getErrorMessage(error),
      );
    } finally {
      isPublishing = false;
    }
  }
  const publishSoon = (reason: string) => {
    if (!hasLocalModel(useGlobalStore.getState())) return;
    clearTimeout(debounce);
    debounce = window.setTimeout(publish, QUIET_MS, reason);
  };
  const burst = (reason: string) => {
    if (!hasLocalModel(useGlobalStore.getState())) return;
    // A new burst replaces the pending one. If a second project is opened after 2 seconds, the
    // timers for 4 and 10 seconds are cancelled and three new ones start.
    for (const timer of bursts) clearTimeout(timer);
    bursts = BURST_MS.map((ms) => window.setTimeout(publish, ms, reason));
  };

  burst("publisher-started");
  subscribeToProjectStoreChanges(() => burst("project-opened"));
  useSkillsStore.subscribe((now, before) => now.skills !== before.skills && publishSoon("skills-changed"));
  useGlobalStore.subscribe((now, before) => {
    // Compares by identity, so changes to other parts of the global state end here.
    if (INPUTS.every((name) => now[name] === before[name])) return;
    // Without a local model before, the change may have brought the first one, which calls for a
    // full burst. Both functions check the current state themselves, so nothing is scheduled if
    // there is still no model.
    if (hasLocalModel(before)) publishSoon("settings-changed");
    else burst("model-installed");
  });
}

async function buildWarmPrompt(reason: string): Promise<WarmPrompt | undefined> {
  const state = useGlobalStore.getState();
  const provider = findLocalEngineProvider(state.providers);
  const project = getProjectStoreState();
  // Checked again here because the project or the model can be gone by the time a timer fires.
  // `publish` treats undefined as nothing to send.
  if (!project || !provider?.models.length) return undefined;
  const { engine } = useLocalEngineStore.getState();
  // Prefers the model whose endpoint is the server the engine runs at now, and falls back to the
  // first in the list.
  const servedModel =
    provider.models.find(({ apiEndpoint }) => isSameLocalServer(apiEndpoint, engine?.baseUrl)) ??
    provider.models[0];
  const projectPath = project.currentProjectPath;
  const { enableGitHubIssueCreation, enableDAGOrchestration, autoCommitEnabled } = state;
  const context = {
    projectPath: projectPath ?? "",
    settings: { enableGitHubIssueCreation, enableDAGOrchestration, autoCommitEnabled },
    additionalContext: {
      projectDescription:
        (projectPath && getProjectStorageItem<string>(projectPath, "projectDescription")) || "",
    },
  };
  // The two own entries come after the spread, so they win over entries of the same name. The DAG
  // tools are off if the setting is off, and also whenever this context leads to a studio prompt.
  const toolInputs = {
    ...buildRequestLLMExtras(state, buildPreset(provider, servedModel), { withApiKeys: false }),
    skillSearch: isSkillSearchMode(),
    disableDAGTools: !enableDAGOrchestration || isStudioPromptKey(systemPromptKeyFor(context)),
  };
  return { prompt: await buildAgenticSystemPrompt(context), projectPath, reason, toolInputs };
}
