import type { ChatMessage } from "../../../../contract";
import {
  type AssistantMessage,
  type CompactMessage,
  computeActiveBranchPath,
  isAssistantMessage,
  isCompactMessage,
  isUserMessage,
  resolveUserMessageVariant,
  type UserMessage,
} from "../../../chat";
import { getChatTextContent, selectUserVariant } from "../text/messageText";
import type { BranchSelections } from "../types";

/** The shown branch of a chat, as a prompt sees it. */
export interface PromptBranch {
  all: ChatMessage[];
  /** what no summary stands for, without what has nothing to say */
  kept: ChatMessage[];
  /** the newest summary */
  anchor?: CompactMessage;
  /** the user's request that began the chat, whether a summary covers it or not */
  root?: UserMessage;
  compacts: CompactMessage[];
  coveredIds: ReadonlySet<string>;
}

export function readBranch(messages: readonly ChatMessage[], selections: BranchSelections): PromptBranch {
  const path = new Set(computeActiveBranchPath(messages, selections));
  const onBranch = messages.filter(({ id }) => path.has(id));
  const compacts = onBranch.filter(isCompactMessage);
  const coveredIds = coveredIdsOf(compacts);
  return {
    all: onBranch,
    kept: onBranch.filter(
      (message) =>
        !coveredIds.has(message.id) && !isCompactMessage(message) && hasContent(message, selections),
    ),
    anchor: compacts.reduce<CompactMessage | undefined>(
      (newest, one) => (!newest || timeOf(one) > timeOf(newest) ? one : newest),
      undefined,
    ),
    root: onBranch.filter(isUserMessage).find(({ parent_id }) => !parent_id),
    compacts,
    coveredIds,
  };
}

const timeOf = ({ timestamp }: ChatMessage): number => new Date(timestamp).getTime() || 0;

export const coveredIdsOf = (compacts: readonly CompactMessage[]): ReadonlySet<string> =>
  new Set(compacts.flatMap(({ messageData }) => messageData.compactedRange?.compactedMessageIds ?? []));

/** Replies are never changed in place, so each is looked through once. */
const replyHasContent = new WeakMap<AssistantMessage, boolean>();

function hasContent(message: ChatMessage, selections: BranchSelections): boolean {
  if (isUserMessage(message)) {
    const variant = selectUserVariant(message, selections);
    if (variant?.llmTextOverride ?? variant?.text) return true;
    const { images, fileAttachments } = resolveUserMessageVariant(
      message.messageData,
      selections[message.id],
    );
    return Boolean(images?.length || fileAttachments?.length);
  }
  if (!isAssistantMessage(message)) return false;
  const known = replyHasContent.get(message);
  if (known !== undefined) return known;
  const { rawContentBlocks, responseContent } = message.messageData;
  const found =
    Boolean(rawContentBlocks?.length) ||
    Boolean(responseContent?.some(({ type }) => type === "tool_event" || type === "tool_group")) ||
    getChatTextContent(message) !== "";
  replyHasContent.set(message, found);
  return found;
}
