import type { FileAttachment } from "../../../contract";
import { chatStore, isUserMessage, resolveUserMessageVariant } from "../../chat";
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

/** Reads a message that is to be answered again. If the user has edited it, the version on screen counts. */
export function resolveRerunUserInput(request: UserTurnRequest, given: TurnInput): TurnInput {
  const { sessionId, parentUserMessageId = "", userTextIsAuthoritative } = request;
  const { getMessage, getBranchSelections } = chatStore.getState();
  const message = getMessage(sessionId, parentUserMessageId);
  if (userTextIsAuthoritative || !message || !isUserMessage(message)) return given;
  const selections = getBranchSelections(sessionId);
  const variant = PromptBuilder._selectUserVariant(message, selections);
  const shown = resolveUserMessageVariant(message.messageData, selections?.[message.id]);
  const isStored = Boolean(variant?.llmTextOverride || variant?.text);
  return {
    text: isStored ? (variant?.text ?? "") : given.text,
    llmTextOverride: given.llmTextOverride ?? (isStored ? variant?.llmTextOverride : undefined),
    images: shown.images.length > 0 ? shown.images : given.images,
    fileAttachments: shown.fileAttachments?.length ? shown.fileAttachments : given.fileAttachments,
  };
}
