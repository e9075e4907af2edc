import type { FileAttachment, UserMessageData } from "../../../contract";
import { chatStore } from "../../chat";
import { PromptBuilder } from "../../context";
import type { UserTurnRequest } from "./types";

/** The user's message that a turn answers. */
export interface TurnInput {
  text: string;
  /** the text that the model reads in place of `text` */
  llmTextOverride?: string;
  images: string[];
  fileAttachments: FileAttachment[];
}

export const hasPromptInput = ({ text, images, fileAttachments }: TurnInput): boolean =>
  text.trim() !== "" || images.length > 0 || fileAttachments.length > 0;

/** Copies the lists, since the caller's may change while the turn runs. */
export const readTurnInput = ({
  userText,
  llmTextOverride,
  images = [],
  fileAttachments = [],
}: UserTurnRequest): TurnInput => ({
  text: userText,
  llmTextOverride,
  images: [...images],
  fileAttachments: structuredClone(fileAttachments),
});

/** Reads a message that is answered again from the shown branch, where it may have been edited. */
export function resolveRerunUserInput(request: UserTurnRequest, given: TurnInput): TurnInput {
  const { sessionId, parentUserMessageId = "", userTextIsAuthoritative } = request;
  const { getMessage, getBranchSelections } = chatStore.getState();
  const message = getMessage(sessionId, parentUserMessageId);
  if (userTextIsAuthoritative || !message?.isUser) return given;
  const variant = PromptBuilder._selectUserVariant(message, getBranchSelections(sessionId));
  const stored = message.messageData as UserMessageData;
  const isStored = Boolean(variant?.llmTextOverride || variant?.text);
  return {
    text: isStored ? (variant?.text ?? "") : given.text,
    llmTextOverride: given.llmTextOverride ?? (isStored ? variant?.llmTextOverride : undefined),
    images: stored.images.length > 0 ? stored.images : given.images,
    fileAttachments: stored.fileAttachments?.length ? stored.fileAttachments : given.fileAttachments,
  };
}
