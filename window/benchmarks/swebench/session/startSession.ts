/*
 * Works on one benchmark issue in a session window, from opening a chat to reporting how the work
 * ended. The start handler waits for the tabs and the model, creates and configures the chat, then
 * sends the issue as a message. The outcome comes back separately as workflow events, which a
 * shared map links to the issue by chat id. An entry exists from just before the send until the
 * report, so events of other chats are ignored. Errors thrown while starting reach the host by the
 * same route as failed workflows.
 */
import { PermissionMode, type SweBenchSessionStart } from "../../../../contract";
import {
  chatStore,
  getChatRegistryStore,
  getChatStorage,
  getMountedTabStoreActions,
  isSameProjectPath,
  updateChatPermissionMode,
} from "../../../chat";
import { getHostErrorMessage, LogCategory, logger } from "../../../core";
import { orchestrationService } from "../../../engine";
import { chatTab, waitUntil } from "../../chatSteps";
import { findPreset } from "../../offeredModels";

const TABS_MS = 60_000;
const MODELS_MS = 10_000;
const POLL_MS = 200;

/** The issue that each chat works on, until the end of that work has been reported. */
const trackedSweBenchSessions = new Map<string, { instanceId: string; workDir: string; startTime: number }>();

const log = (level: "info" | "error", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.BENCHMARK, `[SWE-Bench] ${message}`, ...values);

const buildSweBenchPrompt = (problemStatement: string): string =>
  `<swe-bench-task>\n${problemStatement}\n</swe-bench-task>\n\nAnalyze this issue and implement a fix. You are running in benchmark mode - proceed autonomously without asking for confirmation. Make the necessary code changes to resolve the problem described above.`;

/**
 * Also runs when starting fails before a chat exists. The chat id then still has its initial
 * value, nothing is tracked under it, and it's instanceId that names the issue in the report.
 */
function reportFailure(chatId: string, instanceId: string, error: string): void {
  log(
    "error",
    "Workflow failed for benchmark session: chatId={}, instanceId={}, error={}",
    chatId,
    instanceId,
    error,
  );
  trackedSweBenchSessions.delete(chatId);
  window.hostAPI.send("swe-bench:workflow-failed", { chatId, instanceId, error });
}

// Registered when this code is loaded, which happens only in the window of a session.
orchestrationService.on("workflow_completed", ({ sessionId: chatId }) => {
  const tracked = trackedSweBenchSessions.get(chatId);
  if (!tracked) return;
  // Splits off the start time, so that only instanceId and workDir go into the report.
  const { startTime, ...session } = tracked;
  const { instanceId } = session;
  // Counts from just before the prompt was sent, so the waits for tabs and models aren't included:
  // a start at 1,000,000 and an end at 1,090,500 give 90,500 ms.
  const codingDurationMs = Date.now() - startTime;
  log("info", "Workflow completed for benchmark session: chatId={}, instanceId={}", chatId, instanceId);
  log(
    "info",
    "Workflow completed: instanceId={}, duration={}ms - notifying main process",
    instanceId,
    codingDurationMs,
  );
  // Removed before the host is told, so a later event for this chat finds no entry and reports
  // nothing.
  trackedSweBenchSessions.delete(chatId);
  window.hostAPI.sweBench.notifyWorkflowCompleted({ chatId, ...session, codingDurationMs });
  log("info", "Main process notified for evaluation: instanceId={}", instanceId);
});
orchestrationService.on("workflow_failed", ({ sessionId, error }) => {
  const tracked = trackedSweBenchSessions.get(sessionId);
  if (tracked) reportFailure(sessionId, tracked.instanceId, error);
});

/** Opens a chat in the checkout of an instance and sends it the issue. */
export async function handleSweBenchSessionStarted(start: SweBenchSessionStart): Promise<void> {
  const { sessionId, instanceId, problemStatement, modelName, reasoningEffort, workDir } = start;
  log(
    "info",
    "Session started event received: sessionId={}, instanceId={}, model={}",
    sessionId,
    instanceId,
    modelName,
  );
  // Gives the tab actions only when the tabs are restored, at least one exists and the window
  // shows the checkout of this instance. Otherwise the result is falsy.
  const readyTabs = () => {
    const tabs = getMountedTabStoreActions();
    // Waits for the window's own first chat, because creating it removes all chats that the window doesn't know.
    return tabs?.getState().tabsRestored &&
      tabs.getState().tabs.length &&
      isSameProjectPath(tabs.getState().currentPath, workDir)
      ? tabs
      : null;
  };
  let chatId = "";
  try {
    await waitUntil(readyTabs, TABS_MS, POLL_MS);
    // Checked again after the wait, because this call gets the actions themselves and shows
    // whether the time ran out.
    const tabs = readyTabs();
    if (!tabs) throw new Error(`TabStore actions not available after ${TABS_MS}ms`);
    await waitUntil(() => findPreset([modelName]), MODELS_MS, POLL_MS);
    const preset = findPreset([modelName]);
    if (!preset) throw new Error(`Model ${modelName} not found in providers.`);

    log("info", "Model preset prepared: {} (reasoning: {})", preset.model, reasoningEffort || "default");

    const title = `[SWE-Bench] ${instanceId}`;
    log("info", "Creating chat for session {} with title: {}", sessionId, title);
    const chats = chatStore.getState();
    chatId = await getChatStorage(workDir).createChat(title);
    log("info", "Created chat via ChatStorage: {}", chatId);
    const tab = chatTab(chatId, title);
    tabs.addTab(tab);
    chats.setSessionProject(chatId, workDir);
    chats.ensureSessionInitialized(chatId);
    log("info", "Chat session initialized: {}", chatId);
    getChatRegistryStore(workDir)
      .getState()
      .upsertChats([{ id: chatId, title, createdAt: Date.now(), updatedAt: Date.now() }]);
    // New chats may be read-only by default, which would make the task impossible.
    await updateChatPermissionMode({ chatId, projectPath: workDir, mode: PermissionMode.EditFreely });
    // A given effort replaces the one in the preset. Without it, the preset is stored as it is.
    await chats.setSessionModelPresets(chatId, {
      ...preset,
      ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    });
    log("info", "Model presets persisted for chat: {}", chatId);
    tabs.setActiveTabId(chatId);
    chats.setActiveSession(chatId);
    log("info", "Chat tab created and activated: {}", chatId);

    // Must come before the send: a workflow event that arrives while the send is awaited would
    // otherwise find no entry and be dropped.
    trackedSweBenchSessions.set(chatId, { instanceId, workDir, startTime: Date.now() });
    log("info", "Tracking benchmark session: chatId={}, instanceId={}", chatId, instanceId);
    log("info", "Sending problem statement to LLM (benchmark mode)...");
    await orchestrationService.handleUserMessage({
      sessionId: chatId,
      userText: buildSweBenchPrompt(problemStatement),
      images: [],
      currentPath: workDir,
      appDescription: "",
      benchmarkMode: true,
    });
    log("info", "Problem statement sent successfully (benchmark mode active)");
  } catch (error) {
    log("error", "Failed to handle session started: {}", getHostErrorMessage(error));
    // Without this report, the session would keep its place, and waiting ones couldn't start.
    reportFailure(chatId, instanceId, getHostErrorMessage(error));
  }
}
