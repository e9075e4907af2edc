/*
 * Removes messages from the oldest on until a wanted number is gone. buildDropProtectionMap first
 * pairs calls with their results and marks what must stay. dropOldestUnprotectedMessages then
 * walks forward over the rest, takes partners out together and estimates the tokens of what is
 * left.
 */
import type { ProviderMessage } from "../../../contract";
import { jsonText } from "../tools/jsonText";
import { estimateMessagesTokens } from "./messageEstimates";

/** The last resort for a full window: the oldest messages go. */

export interface DropMap {
  /** for each message, the place of the one that must stay or go with it, or -1 */
  partner: number[];
  isProtected: boolean[];
}

const textOf = (content: ProviderMessage["content"]): string =>
  typeof content === "string" ? content : jsonText(content);

const toolUseIds = ({ content }: ProviderMessage): string[] =>
  typeof content === "string" ? [] : content.flatMap((block) => (block.type === "tool_use" ? block.id : []));
const toolResultIds = ({ content }: ProviderMessage): string[] =>
  typeof content === "string"
    ? []
    : content.flatMap((block) => (block.type === "tool_result" ? block.tool_use_id : []));

/** A call and its result belong together: providers refuse one without the other. */
export function buildDropProtectionMap(messages: readonly ProviderMessage[], keepRecent: number): DropMap {
  const partner = messages.map(() => -1);
  for (const [index, message] of messages.entries()) {
    const next = messages[index + 1];
    // Only direct neighbours are paired, an assistant message and the user message after it. The
    // fixed roles mean that no message gets two partners.
    if (message.role !== "assistant" || next?.role !== "user") continue;
    const calls = new Set(toolUseIds(message));
    if (!toolResultIds(next).some((id) => calls.has(id))) continue;
    partner[index] = index + 1;
    partner[index + 1] = index;
  }
  const own = messages.map(
    ({ content }, index) =>
      index === 0 ||
      index >= messages.length - keepRecent ||
      textOf(content).includes("<conversation_summary>"),
  );
  // Protection spreads to the partner, so a recent result also keeps its older call. A partner of
  // -1 finds no entry and adds nothing.
  return {
    partner,
    isProtected: own.map((isProtected, index) => isProtected || own[partner[index]] === true),
  };
}

export interface DropResult {
  messages: ProviderMessage[];
  droppedCount: number;
  keptTokens: number;
}

export function dropOldestUnprotectedMessages(
  messages: ProviderMessage[],
  count: number,
  { keepRecent = 2 }: { keepRecent?: number } = {},
): DropResult {
  const target = Math.max(0, Math.floor(count));
  const dropped = new Set<number>();
  // With nothing to drop, an empty list saves the search through all messages.
  const { partner, isProtected } = buildDropProtectionMap(
    target > 0 ? messages : [],
    Math.max(0, keepRecent),
  );
  for (let index = 0; index < isProtected.length && dropped.size < target; index++) {
    if (isProtected[index] || dropped.has(index)) continue;
    dropped.add(index);
    // A pair can exceed the target by one: with a count of 1, dropping a call also drops its
    // result, and droppedCount is 2.
    if (partner[index] >= 0) dropped.add(partner[index]);
  }
  // If nothing is dropped, the caller gets its own array back, not a copy.
  const kept = dropped.size > 0 ? messages.filter((_, index) => !dropped.has(index)) : messages;
  return { messages: kept, droppedCount: dropped.size, keptTokens: estimateMessagesTokens(kept) };
}
