import { hostConnected, isHostConnected } from "../../bridge";
import { promptInputStore, sendMessage } from "../../chat";
import type { ChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { SendRefusal } from "../../engine";
import { slashCommandsLoaded } from "../../extensions";
import { i18n } from "../../i18n";
import { dictationController } from "../../voice";
import { findMediaProblem } from "../attachments/findMediaProblem";
import {
  changeComposer,
  getComposerState,
  isTakingIn,
  removeComposerError,
  showComposerError,
  takenIn,
} from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { markSteerableSubmission } from "../dock/markSteerableSubmission";
import { sendWaitingNow } from "../dock/steerWaiting";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import { isWaitingForLocalEngine } from "../models/chatModels";
import { clearComposerForSend } from "./clearComposer";
import { giveBackSent } from "./giveBackSent";
import { preparePrompt } from "./preparePrompt";
import { reserveTurn } from "./reserveTurn";
import { runCommandHere } from "./runCommandHere";
import { startTurn } from "./startTurn";
import { hasContent, readSubmission, type Submission } from "./submission";
import { decideWhileGenerating, type SubmitAction } from "./whileGenerating";

/**
 * Sends the message in the chat's composer. Everything is read before the composer is emptied, and a message
 * that can't be sent is put back. Errors are shown above the composer and never thrown.
 */
export async function submitChatInput(chatId: string, editor: ChatInputEditorHandle | null): Promise<void> {
  if (getComposerState(chatId).isCommandRunning) return;
  if (promptInputStore.getState().getInput(chatId).text.startsWith("/"))
    await waitFor(chatId, slashCommandsLoaded());
  // If the last dictated words are lost, the message stays in the composer.
  if (
    dictationController.getOwner() === chatId &&
    !(await waitFor(chatId, dictationController.finish(chatId)))
  )
    return;
  if (isTakingIn(chatId)) {
    // Sending waits for files and mentioned content, since the model would otherwise miss them.
    const promise = i18n.t("chat:input.upload.sendsWhenReady");
    showComposerError(chatId, promise);
    const canSend = await isStillMeant(chatId, takenIn(chatId));
    removeComposerError(chatId, promise);
    if (!canSend) return;
  }
  // Without a connection, the message waits in the composer. The window reports the lost connection.
  if (!isHostConnected() && !(await isStillMeant(chatId, hostConnected()))) return;

  const submission = readSubmission(chatId, editor);
  const reservation = reserveTurn(submission);
  try {
    await submit(submission, reservation);
  } finally {
    if (reservation && !reservation.isClaimed) await reservation.cancelIfUnclaimed();
  }
}

/** Whether the text is still the same after waiting. If not, the user is still writing and the message isn't sent. */
async function isStillMeant(chatId: string, ready: Promise<boolean>): Promise<boolean> {
  const { getInput } = promptInputStore.getState();
  const { text } = getInput(chatId);
  return (await waitFor(chatId, ready)) && getInput(chatId).text === text;
}

/** Blocks sending while it waits, since the same message could otherwise be sent twice. */
async function waitFor<Result>(chatId: string, needed: Promise<Result>): Promise<Result> {
  changeComposer(chatId, { isCommandRunning: true });
  const result = await needed;
  changeComposer(chatId, { isCommandRunning: false });
  return result;
}

async function submit(submission: Submission, reservation: ChatTurnReservation | undefined): Promise<void> {
  const { chatId, input, models, projectPath } = submission;
  logger.info(LogCategory.RENDERER, "Frontend models used: {}", {
    selectedModelPreset: models.effectivePreset?.name,
    activeMergePreset: models.mergePreset?.name,
  });
  const action = submission.isBusy ? decideWhileGenerating(submission) : undefined;
  if (action?.kind === "sendNow") return sendWaitingNow(chatId);
  if (action?.kind === "nothing") return;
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
  const { chatId, projectPath, messageId, input, selectedPaths } = submission;
  if (projectPath) void sendMessage(projectPath, chatId, input, messageId);
  clearComposerForSend(submission);
  try {
    const prompt = await preparePrompt(submission);
    startTurn(submission, prompt, reservation);
    void markSteerableSubmission({
      chatId,
      submitAction,
      reservation,
      prompt,
      images: input.images,
      selectedPaths,
    });
  } catch (error) {
    giveBackSent(submission);
    showComposerError(chatId, describeError(error));
    if (!(error instanceof SendRefusal))
      logger.error(LogCategory.CHAT, "[ChatInput] sending failed: {}", String(error));
  }
}
