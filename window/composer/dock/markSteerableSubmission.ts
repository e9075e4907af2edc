import { type ChatTurnReservation, sentMessages } from "../../context";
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
 * of their own. Returns the ids of the messages that are being sent into the turn now.
 */
export async function markSteerableSubmission(message: SentMessage): Promise<string[]> {
  const { chatId, submitAction, reservation, prompt, images, selectedPaths } = message;
  const isOfTurn = prompt.isInstruction || selectedPaths.length > 0;
  if (submitAction?.kind !== "enqueue" || !reservation || isOfTurn) return [];

  const sent = sentMessages.get(reservation.token);
  if (sent)
    sent.steerable = {
      text: prompt.text,
      images: [...images],
      attachments: prompt.fileAttachments.map((file) => ({ ...file, dataUrl: file.dataUrl ?? "" })),
    };
  return submitAction.dispatchNow ? steerWaiting(chatId, reservation.token) : [];
}
