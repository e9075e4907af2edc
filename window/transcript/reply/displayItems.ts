/*
 * Turns the stored content of a reply into the items to draw. Code goes back into its text, cut
 * sentences are joined, option lists are cleaned, and thoughts that are stored apart come first as
 * one block.
 */
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { cleanOptionLists } from "../questions/optionLists";
import { joinText, withCodeInText } from "./codeInText";

type Text = Extract<ResponseContentItem, { type: "raw_text" }>;
const isText = (item: ResponseContentItem): item is Text => item.type === "raw_text";
const isTool = ({ type }: ResponseContentItem) => type === "tool_event" || type === "tool_group";

/**
 * A blank text also counts as ended, because the pattern accepts the start of the text.
 */
const endsSentence = (text: string): boolean => /(?:^|[.,!?;:\-)\]}"'`])\s*$/.test(text);
/**
 * This wins over an end sign: "Done." followed by " and more" is still joined.
 */
const continuesSentence = (text: string): boolean => /^\s*[,;.)}\]\-a-z]/.test(text);

/** Joins a sentence that was split by a tool call. The call then follows the sentence. */
export function mergeSplitTextFragments(items: readonly ResponseContentItem[]): ResponseContentItem[] {
  const merged: ResponseContentItem[] = [];
  /** the last text, unless something other than tool calls has followed it */
  let open: number | undefined;
  for (const item of items) {
    const before = open === undefined ? undefined : merged[open];
    if (isText(item) && before && isText(before) && !item.turnStart) {
      const [first, second] = [before, item].map(({ content }) => toDisplayText(content));
      if (!endsSentence(first) || continuesSentence(second)) {
        // The text is replaced in place, so `open` stays valid for a third fragment and the tool
        // calls in between now follow the sentence.
        merged[open as number] = joinText(before, first + second, item.commandsRun);
        continue;
      }
    }
    if (isText(item)) open = merged.length;
    else if (!isTool(item)) open = undefined;
    merged.push(item);
  }
  return merged;
}

export function toDisplayItems(
  { responseContent = [], reasoningData }: Partial<AssistantMessageData>,
  isLive: boolean,
): readonly ResponseContentItem[] {
  // Code must be put back first: a separate code item would reset `open` and keep the texts around
  // it from being joined.
  const items = cleanOptionLists(mergeSplitTextFragments(withCodeInText(responseContent)));
  const thoughts = reasoningData?.reasoningText ?? [];
  // A reasoning block among the items takes precedence, so that thoughts aren't shown twice.
  if (thoughts.length === 0 || items.some(({ type }) => type === "reasoning_block")) return items;
  const { reasoningTime = 0 } = reasoningData ?? {};
  const content = { reasoningText: thoughts, reasoningTime, isStreaming: isLive };
  return [{ type: "reasoning_block", content }, ...items];
}
