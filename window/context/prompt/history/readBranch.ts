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

/** The parts of the shown branch that a prompt is built from. */
export interface PromptBranch {
  all: ChatMessage[];
  /** the messages before the summary: those that it doesn't cover, and the user's covered ones that fit */
  earlier: ChatMessage[];
  /** the newest summary, unless the first reply in `kept` begins with a newer one */
  anchor?: CompactMessage;
  /** the messages after everything that a summary covers */
  kept: ChatMessage[];
}

export function readBranch(messages: readonly ChatMessage[], selections: BranchSelections): PromptBranch {
  const path = new Set(computeActiveBranchPath(messages, selections));
  const all = messages.filter(({ id }) => path.has(id));
  const covered = coveredIdsOf(all);
  const sent = all.filter((message) => !isCompactMessage(message) && hasContent(message, selections));
  const end = sent.findLastIndex(({ id }) => covered.has(id)) + 1;
  const kept = sent.slice(end);
  const words = new Set(wordsThatStay(sent.filter(isUserMessage).filter(({ id }) => covered.has(id))));
  const own = kept.find(standsForAllBefore)?.messageData.intraTurnSummary;
  const newest = all
    .filter(isCompactMessage)
    .reduce<CompactMessage | undefined>(
      (newest, one) => (!newest || timeOf(one.timestamp) > timeOf(newest.timestamp) ? one : newest),
      undefined,
    );
  return {
    all,
    earlier: sent
      .slice(0, end)
      .filter((message) => !covered.has(message.id) || (isUserMessage(message) && words.has(message))),
    anchor: newest && timeOf(newest.timestamp) > timeOf(own?.createdAt) ? newest : undefined,
    kept,
  };
}

const timeOf = (time: Date | string | undefined): number => (time && new Date(time).getTime()) || -1;

/** The limit in characters, about 6,000 tokens. Usual tasks are much shorter, and pasted logs may be left out. */
const ROOM_FOR_WORDS = 20_000;

/**
 * The user's messages that are sent in full along with a summary, since the summary might lose a rule in
 * them: the first, the newest, and as many others as fit, beginning with the newest.
 */
export function wordsThatStay(messages: readonly UserMessage[]): UserMessage[] {
  let room = ROOM_FOR_WORDS;
  const newestFirst = messages.toReversed().filter((message, index) => {
    const { length } = getChatTextContent(message);
    const stays = index === 0 || index === messages.length - 1 || length <= room;
    if (stays) room -= length;
    return stays;
  });
  return newestFirst.reverse();
}

/** Whether a reply begins with a summary of everything before it, which was written while its turn was running. */
const standsForAllBefore = (message: ChatMessage): message is AssistantMessage =>
  isAssistantMessage(message) && message.messageData.intraTurnSummary?.coversEarlier === true;

/** The ids of the messages that the branch's summaries cover. */
export function coveredIdsOf(branch: readonly ChatMessage[]): ReadonlySet<string> {
  const before = branch.slice(0, Math.max(0, branch.findLastIndex(standsForAllBefore)));
  return new Set([
    ...before.map(({ id }) => id),
    ...branch
      .filter(isCompactMessage)
      .flatMap(({ messageData }) => messageData.compactedRange?.compactedMessageIds ?? []),
  ]);
}

/** Whether each reply has content. Replies never change in place, so this is checked only once. */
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
