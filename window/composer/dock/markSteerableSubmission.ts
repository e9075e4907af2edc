import { type ChatTurnReservation, pendingPermissions, sendQueuedNow, sentMessages } from "../../context";
import type { PreparedPrompt } from "../send/preparePrompt";
import type { SubmitAction } from "../send/whileGenerating";
import { steerWaiting } from "./steerWaiting";

interface SentMessage {
  chatId: string;
  submitAction?: SubmitAction;
  reservation?: Pick<ChatTurnReservation, "token">;
  prompt: PreparedPrompt;
  images: readonly string[];
  selectedPaths: readonly string[];
}

/**
 * Marks a message that can join the running turn. Commands, skills and selected files have to wait for a turn
 * of their own. While the agent asks a question, every message is sent at once, since the turn waits for the user.
 */
export async function markSteerableSubmission(message: SentMessage): Promise<void> {
  const { chatId, submitAction, reservation, prompt, images, selectedPaths } = message;
  const isOfTurn = prompt.isInstruction || selectedPaths.length > 0;
  if (submitAction?.kind !== "enqueue" || !reservation) return;

  const sent = sentMessages.get(reservation.token);
  if (sent && !isOfTurn)
    sent.steerable = {
      text: prompt.text,
      images: [...images],
      attachments: prompt.fileAttachments.map((file) => ({ ...file, dataUrl: file.dataUrl ?? "" })),
    };
  if (!submitAction.dispatchNow) return;
  if (pendingPermissions.hasQuestion(chatId)) await sendQueuedNow(chatId, [reservation.token]);
  else if (!isOfTurn) await steerWaiting(chatId, reservation.token);
}
