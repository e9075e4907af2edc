/*
 * Decides which older messages of the shown branch a summary may replace, and estimates their
 * size. The branch is cut between the chat's first question and the turns to be kept. From that
 * stretch, messages with skill instructions, messages already covered and outdated summaries are
 * taken out. What remains may therefore have gaps. Lengths and skill names of replies are
 * remembered by message object, because the search and the estimate may run often over the same
 * long replies.
 */
import type { ChatMessage } from "../../../../contract";
import {
  type AssistantMessage,
  computeActiveBranchPath,
  isAssistantMessage,
  isCompactMessage,
} from "../../../chat";
import { tokensOfLength } from "../../budget/textEstimates";
import { coveredIdsOf } from "../../prompt/history/readBranch";
import { getChatTextContent } from "../../prompt/text/messageText";
import type { BranchSelections } from "../../prompt/types";
import { toolErrorMessage } from "../../tools/toolErrors";
import type { CompactableRangeAnswer } from "../types";

export function activeBranchMessages(
  messages: readonly ChatMessage[],
  selections: BranchSelections,
): ChatMessage[] {
  // The result follows the order of the branch path, not that of the input. An id without a
  // message is passed over.
  const byId = new Map(messages.map((message) => [message.id, message]));
  return computeActiveBranchPath(messages, selections).flatMap((id) => byId.get(id) ?? []);
}

/**
 * The key is the object and not the id: a reply that is replaced by a new object is measured
 * again, while one changed in place would keep its old length.
 */
const textLengths = new WeakMap<ChatMessage, number>();

/** A message's length with tool calls and results. Replies are long and never change, so theirs is stored. */
export function textLengthOf(message: ChatMessage, selections: BranchSelections): number {
  // The text of a user message is read with the branch selections and can differ between calls, so
  // it isn't stored.
  if (message.isUser) return getChatTextContent(message, selections).length;
  const known = textLengths.get(message);
  // Compared with undefined because 0 is a valid stored length.
  if (known !== undefined) return known;
  const { length } = getChatTextContent(message);
  textLengths.set(message, length);
  return length;
}

const BETWEEN = "\n\n".length;

/**
 * Counts the blank lines between the texts as well: lengths of 10, 20 and 30 give 60 + 2 * 2 = 64
 * characters. An empty list gives 0 characters, not a negative number.
 */
export const tokensOfTexts = (lengths: readonly number[]): number =>
  tokensOfLength(lengths.reduce((sum, length) => sum + length, Math.max(0, lengths.length - 1) * BETWEEN));

const estimateRangeTokens = (messages: readonly ChatMessage[], selections: BranchSelections): number =>
  tokensOfTexts(messages.map((message) => textLengthOf(message, selections)));

const skillNames = new WeakMap<AssistantMessage, string[]>();

function skillsLoadedBy(message: ChatMessage): readonly string[] {
  if (!isAssistantMessage(message)) return [];
  const known = skillNames.get(message);
  // An empty list is truthy, so a reply without skills is searched only once as well.
  if (known) return known;
  const names = (message.messageData.responseContent ?? []).flatMap((segment) => {
    if (segment.type !== "tool_event") return [];
    const { eventType, toolName, payload } = segment.content;
    const name = payload?.args?.name;
    // A call that has only started, or that failed, brought no instructions into the chat and must
    // not protect its message.
    const isLoaded =
      eventType === "result" && toolName === "invoke_skill" && toolErrorMessage(payload) === undefined;
    return isLoaded && typeof name === "string" && name ? name : [];
  });
  skillNames.set(message, names);
  return names;
}

/** Finds the newest message with each skill's instructions. A summary must not replace it. */
function findSkillHolders(branch: readonly ChatMessage[]): ReadonlySet<ChatMessage> {
  // Later entries of a Map replace earlier ones with the same key, so the newest message wins. As
  // the whole branch is searched, a skill loaded again in a kept turn frees the older message for
  // the summary.
  const holders = new Map(
    branch.flatMap((message) => skillsLoadedBy(message).map((name) => [name, message])),
  );
  return new Set(holders.values());
}

/** Finds the end of the part that can be summarised. The last turns aren't, since the model is still using them. */
function findRangeEnd(branch: readonly ChatMessage[], start: number, preservedTurns: number): number {
  let end = branch.length;
  for (let turns = 0; turns < preservedTurns; turns++) {
    // Steps back one question at a time: with questions at 0, 2, 4 and 6 and two turns to keep,
    // the end moves to 6 and then to 4. If no question is left, the index is -1, which is below
    // the start and ends the loop.
    const user = branch.findLastIndex(({ isUser }, index) => isUser && index < end);
    if (user < start) break;
    end = user;
  }
  return end;
}

/** Finds the older turns of the shown branch that a summary can replace. */
export function getCompactableRangeDetailed(
  messages: readonly ChatMessage[],
  selections: BranchSelections,
  { preserveTailTurns }: { preserveTailTurns?: number } = {},
): CompactableRangeAnswer {
  const branch = activeBranchMessages(messages, selections);
  if (branch.length === 0) return { status: "none" };
  const userCount = branch.filter(({ isUser }) => isUser).length;
  // The chat's first message is always sent in full.
  const start = branch[0].isUser ? 1 : 0;
  // By default a little less than half of the turns is kept, and at least one: four of ten, one of
  // three.
  const end = findRangeEnd(branch, start, preserveTailTurns ?? Math.max(1, Math.floor(userCount / 2) - 1));
  // A chat of two turns has only the first reply to offer, so one message is enough there.
  // Otherwise a single message isn't worth a summary.
  const smallest = userCount === 2 ? 1 : 2;
  if (end - start < smallest) return { status: "none" };

  const stretch = branch.slice(start, end);
  // Taken from the whole branch, so a summary that stands among the kept turns also counts for the
  // messages before it.
  const covered = coveredIdsOf(branch);
  const holders = findSkillHolders(branch);
  const newestCompact = stretch.findLast(isCompactMessage);
  // Only the newest summary of the stretch goes into the next one. Messages that a summary covers
  // are left out, since their content is already in it.
  const candidates = stretch.filter(
    (message) =>
      !holders.has(message) &&
      (isCompactMessage(message) ? message === newestCompact : !covered.has(message.id)),
  );
  const uncovered = candidates.filter((message) => !isCompactMessage(message));
  // A summary alone is no reason for another one: without new messages beside it, the model would
  // only shorten its own text.
  if (uncovered.length === 0) return { status: "nothing-new" };
  // Checked again because the filter may have removed messages since the first check.
  if (candidates.length < smallest) return { status: "none" };
  // Looks through all messages, not just the shown branch, so a summary that isn't on this branch
  // counts too if it covers every new message.
  const isKnown = messages.filter(isCompactMessage).some((node) => {
    const ids = coveredIdsOf([node]);
    return uncovered.every(({ id }) => ids.has(id));
  });
  if (isKnown) return { status: "nothing-new" };
  // The two ids mark only the first and last candidate, so use the list for what is really
  // replaced. The previous summary is searched in the whole branch and may lie in the kept turns,
  // outside the list.
  return {
    status: "ok",
    range: {
      fromMessageId: candidates[0].id,
      toMessageId: (candidates.at(-1) as ChatMessage).id,
      messages: candidates,
      previousCompact: branch.findLast(isCompactMessage) ?? null,
      /** calculated only when it's read, since a button only needs to know whether there is a range */
      get estimatedTokens() {
        return estimateRangeTokens(candidates, selections);
      },
    },
  };
}
