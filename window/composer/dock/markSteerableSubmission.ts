import type { FileAttachment } from "../../../contract";
import { type ChatTurnReservation, queuedDrafts } from "../../context";
import { toAttachmentPayload } from "../attachments/toAttachmentPayload";
import type { SubmitAction } from "../send/whileGenerating";
import { steerWaiting } from "./steerWaiting";

interface SentMessage {
  chatId: string;
  submitAction?: SubmitAction;
  reservation?: Pick<ChatTurnReservation, "token">;
  typedText: string;
  preparedText: string;
  hasInlineSkills: boolean;
  images: readonly string[];
  attachments: readonly FileAttachment[];
  preparedAttachmentCount: number;
  selectedPaths: readonly string[];
}

/**
 * A message that goes to the model exactly as it was typed can join the running turn; any other waits for a
 * turn of its own. Answers which messages are on their way now.
 */
export async function markSteerableSubmission(message: SentMessage): Promise<string[]> {
  const { chatId, submitAction, reservation, typedText, images, attachments } = message;
  const isAsTyped =
    message.preparedText === typedText &&
    !message.hasInlineSkills &&
    message.preparedAttachmentCount === attachments.length &&
    message.selectedPaths.length === 0;
  if (submitAction?.kind !== "enqueue" || !reservation || !isAsTyped) return [];

  const queued = queuedDrafts.get(reservation.token);
  if (queued)
    queued.steerable = {
      text: typedText.trim(),
      images: [...images],
      attachments: attachments.map((attachment) => ({
        ...toAttachmentPayload(attachment),
        dataUrl: attachment.dataUrl ?? "",
      })),
    };
  return submitAction.dispatchNow ? steerWaiting(chatId, reservation.token) : [];
}
