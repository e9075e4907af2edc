/*
 * Hands a prepared message to the orchestration service and deals with the outcome later, since
 * `startTurn` returns before the run has started. Before that, it clears a run pointer that
 * belongs to another chat and logs the message. If the start fails, the message goes back to the
 * composer with an error, unless it was withdrawn or is already in the chat.
 */
import { allowsFileWrites, PermissionMode } from "../../../contract";
import { chatStore, wasSentInto } from "../../chat";
import { type ChatTurnReservation, isDesktopSubmissionCancelled } from "../../context";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { orchestrationService } from "../../engine";
import { showComposerError } from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { giveBackSent } from "./giveBackSent";
import type { PreparedPrompt } from "./preparePrompt";
import type { Submission } from "./submission";

/** Starts the chat's next turn with the message, without waiting for it to end. */
export function startTurn(
  submission: Submission,
  prompt: PreparedPrompt,
  admission: ChatTurnReservation | undefined,
): void {
  const { chatId, projectPath, input, models } = submission;
  // Comes before the log, so that "Active workflow" no longer names a run of another chat.
  dropForeignRun(chatId);
  logSubmission(submission);
  // A chat without a state or mode gets `AskBeforeEdits`. The same value also decides
  // `fileEditingAllowed`, so the two can't disagree.
  const permissionMode =
    chatStore.getState().getChatStateBySession(chatId)?.permissionMode ?? PermissionMode.AskBeforeEdits;
  const { mcpResourceMentions, fileMentionContexts } = input;
  // With skill activations, `userText` holds what the user wrote plus the context, and the model's
  // text goes separately in `llmTextOverride`. Otherwise `userText` is already the text for the
  // model and there's no override. The submitted models are passed only with a reservation.
  orchestrationService
    .handleUserMessage({
      admission,
      sentAs: [submission.messageId],
      submittedModelState: admission && {
        mainModelPreset: models.effectivePreset,
        mergeModelPreset: models.mergePreset,
      },
      sessionId: chatId,
      userText: prompt.userText,
      llmTextOverride: prompt.activations && prompt.text,
      images: input.images,
      fileAttachments: prompt.fileAttachments,
      workflowMode: input.workflowMode,
      appDescription: submission.projectDescription,
      currentPath: projectPath ?? undefined,
      fileEditingAllowed: allowsFileWrites(permissionMode),
      permissionMode,
      mcpResourceContext: mcpResourceMentions.length > 0 ? mcpResourceMentions : undefined,
      fileMentionContext: fileMentionContexts.length > 0 ? fileMentionContexts : undefined,
      selectedPathsOverride: submission.selectedPaths,
      inlineSkillActivations: prompt.activations,
    })
    .then(
      (runId) => logger.info(LogCategory.CHAT, `[ChatInput] ✅ Workflow started successfully: ${runId}`),
      (error) => handleFailure(submission, error),
    );
}

/** Removes a run that belongs to another chat, since stopping this chat would end that run. */
function dropForeignRun(chatId: string): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  const runId = getChatStateBySession(chatId)?.activeWorkflowRunId;
  // Stays empty if the chat has no run or the service knows no chat for it. The pointer is then
  // left alone, as it is when the run is the chat's own.
  const owner = runId && orchestrationService.getWorkflowSessionId(runId);
  if (!owner || owner === chatId) return;
  logger.warn(
    LogCategory.CHAT,
    `[ChatInput] activeWorkflowRunId=${runId} points to session ${owner}, not ${chatId} — dropping stale pointer and starting fresh workflow`,
  );
  // Run id and phase are cleared together, so no phase remains without its run.
  updateChatState({ activeWorkflowRunId: null, activeWorkflowPhase: null }, chatId);
}

/**
 * A text of exactly 100 characters is logged whole. With 101, the first 100 are logged, followed
 * by "...".
 */
const LOGGED_CHARS = 100;

function logSubmission({ chatId, input }: Submission): void {
  const { text, workflowMode } = input;
  const { getChatStateBySession, getVisibleMessageIds } = chatStore.getState();
  const line = "═".repeat(59);
  for (const entry of [
    line,
    "🚀 HANDLE USER MESSAGE (Unified Workflow System)",
    `Session: ${chatId}`,
    `User prompt: "${text.slice(0, LOGGED_CHARS)}${text.length > LOGGED_CHARS ? "..." : ""}"`,
    `Active workflow: ${getChatStateBySession(chatId)?.activeWorkflowRunId ?? "none"}`,
    `Is chat empty: ${getVisibleMessageIds(chatId).length === 0}`,
    `Workflow mode: ${workflowMode}`,
    line,
  ])
    logger.info(LogCategory.CHAT, `[ChatInput] ${entry}`);
}

/** Puts the message back into the composer, unless it has reached the chat, which then shows the failure. */
function handleFailure(submission: Submission, error: unknown): void {
  // Logged before the check below, so that withdrawn messages leave a trace too.
  logSubmitFailure(error);
  // Read only now, since the message may have been added to the chat between the start and the
  // failure.
  const messages = chatStore.getState()._messagesBySession.get(submission.chatId) ?? [];
  if (isDesktopSubmissionCancelled(error) || wasSentInto(messages, submission.messageId)) return;
  // `giveBackSent` works through a timer, so that several messages failing together return in
  // their order. The error is therefore set before the text is back.
  giveBackSent(submission);
  showComposerError(submission.chatId, describeError(error));
}

/**
 * A withdrawn message is logged as information, other failures as errors. An error without a
 * message of its own is turned into a string.
 */
function logSubmitFailure(error: unknown): void {
  const message = getErrorMessage(error) || String(error);
  if (isDesktopSubmissionCancelled(error))
    logger.info(LogCategory.CHAT, `[ChatInput] Cued message withdrawn from the queue: ${message}`);
  else logger.error(LogCategory.CHAT, `[ChatInput] ❌ Handle user message failed: ${message}`);
}
