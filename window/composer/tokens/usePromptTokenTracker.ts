/*
 * Works out the size of a chat's next request and splits it into parts. Small hooks measure one
 * part each, the slow ones after a delay, and the main hook joins them into a breakdown and a
 * total. If the provider has reported a prompt size, the total builds on that, and the
 * conversation is what the other parts leave over. Otherwise the conversation is estimated from
 * its text and the parts are added up.
 */
import { useEffect, useMemo, useState } from "react";
import { resolveMaxTokens } from "../../catalogue";
import { promptInputStore, useChatStore } from "../../chat";
import {
  estimateTokensForProvider,
  estimateTokensForTextCached,
  isReminderHeld,
  PromptBuilder,
  useDbSettingsStore,
} from "../../context";
import { useCurrentProjectPath, useGlobalStore, useProjectDescription } from "../../core";
import { useFileBrowserStore, useTokenCountStore } from "../../files";
import {
  buildFileMentionContext,
  useSessionIsGeneratingSelector,
  useSessionMessagesSelector,
} from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { useSelectedFiles } from "../chatInput/selectedFiles";
import { countAttachmentTokens } from "./attachmentTokens";
import { type CacheStats, measureHistory, NO_HISTORY } from "./measureHistory";
import { measureTemplate } from "./measureTemplate";
import { isPositiveTokenCount, type MainPromptTokens, sumTokenBreakdown } from "./tokenBreakdown";
import { MEASURE_DELAY_MS, useMeasured } from "./useMeasured";

export interface PromptTokens {
  mainPromptTokenDetails: MainPromptTokens;
  mainPromptTokenCount: number;
  /**
   * Already contained in the total and in the breakdown's fileContents, so it must not be added
   * again.
   */
  selectedFileTokens: number;
  /** the tokens of the instructions that every request contains */
  instructions: { fixed: number; hasTools: boolean };
  contextWindowTokens: number;
  lastRoundCacheStats: CacheStats | null;
}

/**
 * One shared object, because a new one from the selector at each call would look like a change and
 * start the measurement again.
 */
const NO_SELECTIONS: Record<string, string> = {};
const CHARS_PER_TOKEN = 3.5;
const NO_INSTRUCTIONS = { fixed: 0, hasTools: false };
const NOTHING_ATTACHED = { textTokens: 0, imageTokens: 0 };

/** The number of tokens in the chat's next request, and where they come from. */
export function usePromptTokenTracker(chatId: string): PromptTokens {
  const { effectivePreset: preset } = useComposer().models;
  const projectDescription = useProjectDescription() ?? "";
  const text = useTextAtPause(chatId);
  const textTokens = useMemo(() => estimateTokensForProvider(text, preset?.provider), [text, preset]);
  const attached = useAttachedTokens(chatId);
  const selected = useSelectedFileTokens(chatId);
  const reminder = useMemoryReminderTokens(chatId);
  const instructions = useInstructions(chatId);
  const dbTables = useDbTableTokens(chatId, preset?.provider);
  const history = useHistory(chatId);
  const lastReported = useChatStore((state) => state._stateBySession.get(chatId)?.lastApiPromptTokens);
  // The count kept with the chat comes before the one found in its replies. Null means that
  // neither exists, and a count of 0 is treated as missing.
  const reported = isPositiveTokenCount(lastReported) ? lastReported : history.reportedTokens;

  const details = useMemo(() => {
    // The selected files are left out here, as they come on top of the reported size. With 10,000
    // reported and 6,000 in these parts, the conversation gets 4,000. If the parts take 12,000, it
    // gets 0 and not a negative number.
    const parts = {
      appDesc: estimateTokensForProvider(projectDescription, preset?.provider),
      directoryTree: 0,
      dbTables,
      fileContents: attached.textTokens,
      prompt: textTokens,
      memoryReminder: reminder,
      images: attached.imageTokens,
      template: instructions.fixed,
    };
    // The provider only reports the whole prompt's size. What the other parts don't take is the conversation.
    const chatHistory =
      reported === null ? history.estimatedTokens : Math.max(0, reported - sumTokenBreakdown(parts));
    // The selected files are added after the subtraction, otherwise they would shrink the
    // conversation. With 500 of them, the example above gives a total of 10,500.
    return { ...parts, fileContents: parts.fileContents + selected, chatHistory };
  }, [
    projectDescription,
    preset,
    dbTables,
    attached,
    selected,
    textTokens,
    reminder,
    instructions,
    reported,
    history,
  ]);
  const total = reported === null ? sumTokenBreakdown(details) : reported + selected;

  return {
    mainPromptTokenDetails: details,
    mainPromptTokenCount: total,
    selectedFileTokens: selected,
    instructions,
    contextWindowTokens: resolveMaxTokens(preset?.max_tokens, preset?.model),
    lastRoundCacheStats: history.cacheStats,
  };
}

/** The message's text, updated only when the user pauses. So a key press redraws nothing here. */
function useTextAtPause(chatId: string): string {
  const [text, setText] = useState("");
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // The listener also runs at once for the text that is already there, so a draft is counted
    // without a key press.
    const stop = promptInputStore.subscribe(
      (inputs) => inputs.getInput(chatId).text,
      (typed) => {
        // Each change restarts the wait. Changes at 0, 200 and 400 ms lead to one update, at 700
        // ms.
        clearTimeout(timer);
        timer = setTimeout(() => setText(typed), MEASURE_DELAY_MS);
      },
      { fireImmediately: true },
    );
    // The pending timer has to go too, or it could still set the text of the chat that was just
    // left.
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [chatId]);
  return text;
}

function useAttachedTokens(chatId: string) {
  const { effectivePreset: preset } = useComposer().models;
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  // Outside manual mode the selector returns a constant, so changes to that total redraw nothing.
  const selectedTokens = useTokenCountStore((state) => (isManual ? state.totalSelectedTokens : 0));
  const attachments = usePromptField(chatId, "attachments");
  const images = usePromptField(chatId, "images");
  const mentions = usePromptField(chatId, "fileMentionContexts");
  // If one estimate fails, useMeasured falls back to NOTHING_ATTACHED for all attachments and
  // images.
  const counted = useMeasured(
    () => (preset ? countAttachmentTokens(attachments, images, preset) : NOTHING_ATTACHED),
    NOTHING_ATTACHED,
    [attachments, images, preset],
  );
  // Mentions and selected files are added outside the measurement, so they count at once while
  // attachments follow after the delay. Mention tokens aren't rounded: 100 characters make about
  // 28.6.
  return useMemo(() => {
    const mentionTokens = buildFileMentionContext(mentions).length / CHARS_PER_TOKEN;
    return { ...counted, textTokens: selectedTokens + mentionTokens + counted.textTokens };
  }, [selectedTokens, counted, mentions]);
}

/**
 * The tokens of the files that are selected for the next message. In manual mode this is 0: selected files
 * then belong to every message, and `useAttachedTokens` counts them.
 */
function useSelectedFileTokens(chatId: string): number {
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  const paths = useSelectedFiles(chatId);
  const measure = async () => {
    // The host is asked once per path. If one call fails, the whole sum becomes 0 through
    // useMeasured's fallback.
    const counts = await Promise.all(isManual ? [] : paths.map((path) => window.hostAPI.getTokenCount(path)));
    return counts.reduce((sum, count) => sum + count, 0);
  };
  return useMeasured(measure, 0, [isManual, paths]);
}

/** Only a manual turn contains the selected tables. */
function useDbTableTokens(chatId: string, providerName: string | undefined): number {
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  const { dbStructure, selectedTables } = useDbSettingsStore();
  return useMemo(
    () =>
      estimateTokensForProvider(
        isManual ? PromptBuilder._buildDbTablesString(dbStructure, selectedTables) : "",
        providerName,
      ),
    [isManual, dbStructure, selectedTables, providerName],
  );
}

function useMemoryReminderTokens(chatId: string): number {
  const projectPath = useCurrentProjectPath();
  const isAgentic = usePromptField(chatId, "workflowMode") === "agentic";
  // The number itself isn't used. It's a dependency, so that the reminder is checked again when
  // messages are added or removed.
  const messageCount = useChatStore((state) => state._messagesBySession.get(chatId)?.length ?? 0);
  const measure = async () => {
    const reminder = isAgentic && projectPath && (await window.memoryAPI.getReminderState(projectPath));
    // Read after the wait for the reminder, so that the check uses the messages of that moment and
    // not those of the last render.
    const { getBranchMessages, getBranchSelections } = useChatStore.getState();
    if (!reminder || isReminderHeld(getBranchMessages(chatId), getBranchSelections(chatId), reminder))
      return 0;
    return estimateTokensForTextCached(reminder);
  };
  return useMeasured(measure, 0, [isAgentic, projectPath, messageCount]);
}

function useInstructions(chatId: string): PromptTokens["instructions"] {
  const { effectivePreset: preset } = useComposer().models;
  const projectPath = useCurrentProjectPath();
  const projectDescription = useProjectDescription() ?? "";
  const workflowMode = usePromptField(chatId, "workflowMode");
  // Only the manual mode's prompt lists the project's files.
  const tree = useFileBrowserStore(({ directoryTree }) => workflowMode === "manual" && directoryTree);
  const studioMode = usePromptField(chatId, "studioMode");
  // Joined into a string because strings compare by value, while a new array would count as a
  // change each time. The string just triggers a new measurement; measureTemplate reads the
  // settings itself.
  const settings = useGlobalStore((state) =>
    [
      state.enableGitHubIssueCreation,
      state.enableDAGOrchestration,
      state.autoCommitEnabled,
      state.enableWebSearch,
      state.workspaceMode,
    ].join(),
  );
  // Counts up when the tools change. It has no other use than to be a dependency below.
  const [toolRevision, setToolRevision] = useState(0);
  useEffect(() => window.mcpAPI?.onToolsChanged(() => setToolRevision((revision) => revision + 1)), []);
  // The flag is set together with the count, so both switch at the same moment after a change of
  // mode. The tree, the studio mode and the settings aren't passed on, but must stay in the list
  // to start a new measurement.
  return useMeasured(
    async () => ({
      fixed: await measureTemplate({ chatId, projectPath, projectDescription, workflowMode, preset }),
      hasTools: workflowMode === "agentic",
    }),
    NO_INSTRUCTIONS,
    [chatId, projectPath, projectDescription, tree, workflowMode, studioMode, preset, settings, toolRevision],
  );
}

function useHistory(chatId: string) {
  const { effectivePreset: preset } = useComposer().models;
  const messages = useSessionMessagesSelector();
  const isGenerating = useSessionIsGeneratingSelector();
  const branchSelections = useChatStore(
    (state) => state._stateBySession.get(chatId)?.branchSelections ?? NO_SELECTIONS,
  );
  // Follows whether a size is known and not the size itself, so a new number alone doesn't start
  // another measurement.
  const isSizeKnown = useChatStore((state) =>
    isPositiveTokenCount(state._stateBySession.get(chatId)?.lastApiPromptTokens),
  );
  const providerName = preset?.provider;
  // With a known size, measureHistory skips the slow estimate of the text but still collects the
  // cache numbers.
  return useMeasured(
    () => measureHistory({ chatId, messages, branchSelections, isGenerating, isSizeKnown, providerName }),
    NO_HISTORY,
    [chatId, messages, branchSelections, isGenerating, isSizeKnown, providerName],
  );
}
