/*
 * Carries out the host's requests for benchmark chats: attach context files, run the exercise
 * prompt, run a follow-up, close the tab and reload the chat registry. Context files must be
 * selected before the prompt runs, because the exercise's folder is derived from the first
 * selected one. The entry in artifactChatInfo marks a chat as wanted: running adds it, follow-ups
 * require it, and closing deletes it. Outcomes go back to the host as case updates or events.
 */
import {
  type AddContextFilesRequest,
  type CaseChat,
  experimentFolder,
  type FollowupPromptRequest,
  type RunArtifactChatRequest,
} from "../../../contract";
import {
  chatStore,
  getChatRegistryStore,
  getChatStorage,
  getMountedTabStoreActions,
  isSameProjectPath,
  streamRegistry,
  toChatRecord,
} from "../../chat";
import { sleep, withSlashes } from "../../core";
import { BenchmarkClient } from "../BenchmarkClient";
import { chatTab, waitUntil } from "../chatSteps";
import { findPreset } from "../offeredModels";
import { readManifest } from "../readManifest";
import { artifactChatInfo, continueAttempts, finishArtifactChat, runPrompt } from "./finishArtifactChat";
import { giveHelperBack, takeHelperOfRun } from "./helperModel";
import { log } from "./log";

const TABS_MS = 30_000;

/**
 * The tabs of the project, or null if the window shows another project. Switching the tabs to the project here would
 * empty them.
 */
function tabsOf(projectPath: string) {
  // Null also covers the time when no tabs are mounted yet.
  const tabs = getMountedTabStoreActions();
  return tabs && isSameProjectPath(tabs.getState().currentPath, projectPath) ? tabs : null;
}

/**
 * Makes sure that the chat is in memory. Without a tab it can be removed at any time, so call this after every wait.
 */
function holdChat({ chatId, projectPath }: CaseChat): void {
  chatStore.getState().setSessionProject(chatId, projectPath);
  chatStore.getState().ensureSessionInitialized(chatId);
}

async function selectFiles({ chatId, projectPath }: CaseChat, paths: string[]): Promise<void> {
  await chatStore.getState().setSelectedPathsForChat(projectPath, chatId, paths);
  // Reads the selection back, because a path may not have been taken over. Missing files are only
  // logged here; the prompt handler stops the case if the first selected file isn't in the
  // exercise's folder.
  const selected = chatStore.getState().getChatStateBySession(chatId)?.selectedPaths ?? [];
  const missing = paths.filter((path) => !selected.includes(path));
  if (missing.length) log("warn", "Failed to select files in chat {}: {}", chatId, JSON.stringify(missing));
}

/** Reports a failure to the host at once. Otherwise the host would wait for half a minute and not know the reason. */
async function failCase(caseId: number, line: string, error: unknown): Promise<void> {
  log("warn", line, error);
  const patch = { status: "failed", metrics: { error: String(error) } };
  // A failed update is ignored, so that the handlers can await this in their catch blocks without
  // throwing again.
  await BenchmarkClient.updateCase(caseId, patch).catch(() => {});
}

export async function handleAutomationAddContextFiles(request: AddContextFilesRequest): Promise<void> {
  const { projectPath, chatId, artifact, context } = request;
  if (!tabsOf(projectPath))
    return log("warn", "TabStore actions not ready; cannot add context files for {}", chatId);
  try {
    holdChat(request);
    if (!context) return;
    // A newly prepared chat gets its full number of "continue" prompts again.
    continueAttempts.delete(chatId);
    if (context.contextFilePaths.length) {
      // Gives the project's tree time to notice the new files.
      await sleep(1000);
      holdChat(request);
      await selectFiles(request, context.contextFilePaths).catch((error) =>
        log("warn", "Failed to set context file selections: {}", error),
      );
    }
    // A preset that isn't found is skipped, and the chat keeps the model it has.
    const large = findPreset(artifact.models.large);
    holdChat(request);
    if (large) await chatStore.getState().setSessionModelPresets(chatId, large);
    const small = findPreset(artifact.models.small);
    // Taken for this chat until handleBenchmarkCloseTab gives it back.
    if (small) takeHelperOfRun(chatId, small);
  } catch (error) {
    log("error", "Failed to add context files: {}", error);
  } finally {
    // Sent after success, after an error and for a request without context, so the host isn't left
    // waiting once the tabs were found.
    window.hostAPI.benchmark.contextReady(chatId);
  }
}

async function activateIfWanted({ runUid, projectPath, chatId }: RunArtifactChatRequest): Promise<void> {
  try {
    const { activateChatTab } = await readManifest((await BenchmarkClient.getRun(runUid)).run);
    // Checked after the waits above, because the chat may have been closed while the manifest was
    // read.
    if (!activateChatTab || !artifactChatInfo.has(chatId)) return;
    tabsOf(projectPath)?.setActiveTabId(chatId);
  } catch (error) {
    log("warn", "Failed to read run configuration, defaulting to NOT activate tab: {}", error);
  }
}

export async function handleAutomationRunArtifactChat(request: RunArtifactChatRequest): Promise<void> {
  const { projectPath, chatId, artifact, context, caseId, runUid } = request;
  const { language, problemSlug } = artifact;
  const tabs = tabsOf(projectPath);
  if (!tabs) return log("warn", "TabStore actions not ready; cannot open chat tab for {}", chatId);
  const info: Parameters<typeof artifactChatInfo.set>[1] = { runUid, language, problemSlug };
  // The map holds this same object, so setting codes further down is visible to
  // finishArtifactChat. Until then codes is missing and no edit is accepted.
  artifactChatInfo.set(chatId, info);
  try {
    tabs.addTab(chatTab(chatId, problemSlug ? `[${language}] ${problemSlug}` : "Chat"));
    // Not awaited, so reading the manifest doesn't delay the prompt. The function catches its own
    // errors.
    void activateIfWanted(request);
    holdChat(request);
    // The chat must keep its title, by which the results find it. A prompt would rename a chat that isn't in the
    // registry.
    const record = await getChatStorage(projectPath).getChatMetadata(chatId);
    if (record)
      getChatRegistryStore(projectPath)
        .getState()
        .upsertChats([toChatRecord(record)]);
    // Without a prompt, the request only opens and registers the chat.
    if (!context?.promptText.trim()) return;
    await chatStore.getState().ensureSessionHydrated(chatId);
    // The first selected file stands for the whole selection. If there is none, or it lies outside
    // the exercise's folder, the case fails before a prompt is sent.
    const [file] = (chatStore.getState().getChatStateBySession(chatId)?.selectedPaths ?? []).map(withSlashes);
    const folder = `/${experimentFolder(language, problemSlug)}/codes/`;
    if (!file?.includes(folder))
      throw new Error(
        `[Automation] ASSERTION FAILED: Polyglot benchmark chat ${chatId} has NO context files! This indicates a critical bug in file attachment logic.`,
      );
    // Cuts the path right after the folder. With the folder "/x/codes/", the file
    // "/p/x/codes/a/b.py" gives "/p/x/codes/". The closing slash keeps a sibling such as "codes2"
    // from matching.
    info.codes = file.slice(0, file.lastIndexOf(folder) + folder.length);
    // The status is only informative, so a failed update doesn't stop the prompt.
    await BenchmarkClient.updateCase(caseId, { status: "waiting_for_llm" }).catch(() => {});
    await runPrompt(request, context.promptText);
  } catch (error) {
    // Returns, so that the steps below don't run and report the case as finished.
    return failCase(caseId, "Failed to send prompt: {}", error);
  }
  try {
    await finishArtifactChat(request, false);
    window.hostAPI.benchmark.artifactFinished(runUid, caseId);
  } catch (error) {
    await failCase(caseId, "Post-processing error after prompt: {}", error);
  }
}

export async function handleAutomationFollowupPrompt(request: FollowupPromptRequest): Promise<void> {
  const { projectPath, chatId, promptText, runUid, caseId } = request;
  const tabs = tabsOf(projectPath);
  const info = artifactChatInfo.get(chatId);
  // The entry comes from handleAutomationRunArtifactChat, and its codes folder also limits the
  // edits of the follow-up. A chat that was closed has no entry and is skipped.
  if (!tabs || !info) return;
  try {
    // Without its tab, the chat would lose its edits. So the tab is opened again if the user has closed it.
    tabs.addTab(chatTab(chatId, `[${info.language}] ${info.problemSlug}`));
    holdChat(request);
    await chatStore.getState().ensureSessionHydrated(chatId);
    await runPrompt(request, promptText);
    // The count of "continue" prompts carries over if the first round produced no edit. After
    // three unsuccessful ones, a follow-up without edits gets no more.
    await finishArtifactChat(request, true);
  } catch (error) {
    return failCase(caseId, "Failed to send follow-up prompt: {}", error);
  }
  // Reached only if both steps above succeeded; a failure is reported through the case instead.
  window.hostAPI.send("automation:followup-finished", { runUid, caseId, chatId });
}

export async function handleBenchmarkCloseTab({
  chatId,
  projectPath,
  forceClose,
}: CaseChat & { forceClose: boolean }) {
  // Deleted before the streams are cancelled: runPrompt then finds no entry and throws, instead of
  // sending another "continue" prompt.
  artifactChatInfo.delete(chatId);
  continueAttempts.delete(chatId);
  giveHelperBack(chatId);
  try {
    // Comes before the wait for the tabs, so that the model stops at once.
    streamRegistry.cancelAll({ sessionId: chatId });
    log("info", "Cancelled LLM streams for benchmark artifact {}", chatId);
    // Waits, because the tabs of a new window are restored a moment after it loads.
    await waitUntil(() => tabsOf(projectPath)?.getState().tabsRestored, TABS_MS, 200);
    // Looked up again, because the window may show another project after the wait.
    const tabs = tabsOf(projectPath);
    if (!tabs) return log("warn", "TabStore actions not ready; cannot close tab for chat {}", chatId);
    if (forceClose) log("info", "Force closing tab {} (benchmark run deletion)", chatId);
    else if (chatStore.getState()._activeSessionId === chatId)
      return log("info", "Preserving active tab {} - user is currently viewing it", chatId);
    if (!tabs.getState().tabs.some(({ id }) => id === chatId)) return;
    await tabs.handleCloseTab(chatId);
  } catch (error) {
    log("error", "Failed to close tab for chat {}: {}", chatId, error);
  }
}

export async function handleBenchmarkRefreshChatRegistry({
  projectPath,
}: {
  projectPath: string;
}): Promise<void> {
  if (!projectPath) return log("warn", "Cannot refresh chat registry - no project path provided");
  log("info", "===== RECEIVED CHAT REGISTRY REFRESH EVENT for project: {} =====", projectPath);
  try {
    const registry = getChatRegistryStore(projectPath);
    // Reads the store anew at each call, so the same function gives the size before and after the
    // replacement.
    const count = () => registry.getState().chatsById.size;
    const before = count();
    log("info", "Chat registry BEFORE refresh: {} chats", before);
    const chats = await getChatStorage(projectPath).listAllChats();
    log("info", "Found {} chats on disk", chats.length);
    // Replaces the whole list instead of merging, so chats that are no longer on disk disappear.
    // With 12 chats before and 9 after, the log below reports 3 removed.
    registry.getState().replaceAllChats(chats.map(toChatRecord));
    log("info", "Chat registry AFTER refresh: {} chats (removed {} chats)", count(), before - count());
    log("info", "===== CHAT REGISTRY REFRESH COMPLETE =====");
  } catch (error) {
    log("error", "Failed to refresh chat registry: {}", error);
  }
}
