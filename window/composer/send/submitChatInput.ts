import { promptInputStore } from "../../chat";
import type { ChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { SendRefusal } from "../../engine";
import { slashCommandsLoaded } from "../../extensions";
import { findMediaProblem } from "../attachments/findMediaProblem";
import {
  changeComposer,
  getComposerState,
  resourceRead,
  showComposerError,
} from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { markSteerableSubmission } from "../dock/markSteerableSubmission";
import { sendWaitingNow } from "../dock/steerWaiting";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { clearComposerForSend } from "./clearComposer";
import { preparePrompt } from "./preparePrompt";
import { reserveTurn } from "./reserveTurn";
import { runCommandHere } from "./runCommandHere";
import { giveBackSent, keepSent } from "./sentMessages";
import { startTurn } from "./startTurn";
import { hasContent, readSubmission, type Submission } from "./submission";
import { decideWhileGenerating, type SubmitAction } from "./whileGenerating";

/**
 * Sends what stands in the chat's composer. Everything it needs is read before the composer is emptied, and
 * what can't be sent comes back into it. Failures are told above the composer, never thrown.
 */
export async function submitChatInput(chatId: string, editor: ChatInputEditorHandle | null): Promise<void> {
  if (getComposerState(chatId).isCommandRunning) return;
  if (promptInputStore.getState().getInput(chatId).text.startsWith("/"))
    await waitFor(chatId, slashCommandsLoaded());
  if (getComposerState(chatId).isReadingResource) {
    // The model would get the mention without what it stands for.
    showComposerError(chatId, null);
    await waitFor(chatId, resourceRead(chatId));
    if (getComposerState(chatId).error) return;
  }

  const submission = readSubmission(chatId, editor);
  const reservation = reserveTurn(submission);
  try {
    await submit(submission, reservation);
  } finally {
    if (reservation && !reservation.isClaimed) await reservation.cancelIfUnclaimed();
  }
}

/** Nothing else is sent meanwhile, or the same message would go twice. */
async function waitFor(chatId: string, needed: Promise<unknown>): Promise<void> {
  changeComposer(chatId, { isCommandRunning: true });
  await needed;
  changeComposer(chatId, { isCommandRunning: false });
}

async function submit(submission: Submission, reservation: ChatTurnReservation | undefined): Promise<void> {
  const { chatId, input, models, projectPath } = submission;
  logger.info(LogCategory.RENDERER, "Frontend models used: {}", {
    selectedModelPreset: models.effectivePreset?.name,
    activeMergePreset: models.mergePreset?.name,
  });
  const action = submission.isBusy ? decideWhileGenerating(submission) : undefined;
  if (action?.kind === "sendNow") return sendWaitingNow(chatId);
  if (action?.kind === "nothing" || getComposerState(chatId).uploads.length > 0) return;
  if (await runCommandHere(submission)) return;
  if (!models.effectivePreset || !projectPath || isWaitingForLocalEngine(models)) return;
  const problem = findMediaProblem(input, models);
  if (problem) return showComposerError(chatId, problem);
  if (hasContent(input)) await clearAndSend(submission, reservation, action);
}

async function clearAndSend(
  submission: Submission,
  reservation: ChatTurnReservation | undefined,
  submitAction: SubmitAction | undefined,
): Promise<void> {
  const { chatId, input, selectedPaths } = submission;
  keepSent(submission, reservation);
  clearComposerForSend(submission);
  try {
    const prompt = await preparePrompt(submission);
    startTurn(submission, prompt, reservation);
    void markSteerableSubmission({
      chatId,
      submitAction,
      reservation,
      typedText: input.text,
      preparedText: prompt.text,
      hasInlineSkills: prompt.activations !== undefined,
      images: input.images,
      attachments: input.attachments,
      preparedAttachmentCount: prompt.fileAttachments.length,
      selectedPaths,
    });
  } catch (error) {
    giveBackSent(submission);
    showComposerError(chatId, describeError(error));
    if (!(error instanceof SendRefusal))
      logger.error(LogCategory.CHAT, "[ChatInput] sending failed: {}", String(error));
  }
}
