import type { FileAttachment, UserMessageData } from "../../../contract";
import { chatStore } from "../../chat";
import { PromptBuilder } from "../../context";
import type { UserTurnRequest } from "./types";

/** What a turn answers. */
export interface TurnInput {
  text: string;
  /** what the model reads in place of the text */
  llmTextOverride?: string;
  images: string[];
  fileAttachments: FileAttachment[];
}

export const hasPromptInput = ({ text, images, fileAttachments }: TurnInput): boolean =>
  text.trim() !== "" || images.length > 0 || fileAttachments.length > 0;

/** The caller's lists may change while the turn runs. */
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

/** A message that is answered anew goes to the model as it stands in the shown branch. */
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
