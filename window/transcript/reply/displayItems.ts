import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { cleanOptionLists } from "../questions/optionLists";

/** A part of a reply as it is shown, with its place in the stored reply, if it has one. */
export interface DisplayItem {
  item: ResponseContentItem;
  storedIndex?: number;
}

type Text = Extract<ResponseContentItem, { type: "raw_text" }>;
const isText = (item: ResponseContentItem): item is Text => item.type === "raw_text";
const isTool = ({ type }: ResponseContentItem) => type === "tool_event" || type === "tool_group";

const endsSentence = (text: string): boolean => /(?:^|[.,!?;:\-)\]}"'`])\s*$/.test(text);
const continuesSentence = (text: string): boolean => /^\s*[,;.)}\]\-a-z]/.test(text);

/** A sentence that a tool call cut in two is one again; the call stands behind it. */
function mergeSplitTextFragments(items: readonly DisplayItem[]): DisplayItem[] {
  const merged: DisplayItem[] = [];
  /** the last text, as long as only tool calls have followed it */
  let open: number | undefined;
  for (const entry of items) {
    const { item } = entry;
    const before = open === undefined ? undefined : merged[open];
    if (isText(item) && before && !item.turnStart) {
      const [first, second] = [before.item, item].map(({ content }) => toDisplayText(content));
      if (!endsSentence(first) || continuesSentence(second)) {
        const { turnStart } = before.item;
        merged[open as number] = {
          ...before,
          item: { type: "raw_text", content: first + second, ...(turnStart && { turnStart }) },
        };
        continue;
      }
    }
    if (isText(item)) open = merged.length;
    else if (!isTool(item)) open = undefined;
    merged.push(entry);
  }
  return merged;
}

/** The parts of a reply, repaired for reading. */
export function toDisplayItems(
  { responseContent = [], reasoningData }: Partial<AssistantMessageData>,
  isLive: boolean,
): DisplayItem[] {
  const merged = mergeSplitTextFragments(responseContent.map((item, storedIndex) => ({ item, storedIndex })));
  const cleaned = cleanOptionLists(merged.map(({ item }) => item));
  const items = merged.map((entry, index) =>
    cleaned[index] === entry.item ? entry : { ...entry, item: cleaned[index] },
  );
  const thoughts = reasoningData?.reasoningText ?? [];
  if (thoughts.length === 0 || items.some(({ item }) => item.type === "reasoning_block")) return items;
  const { reasoningTime = 0 } = reasoningData ?? {};
  const content = { reasoningText: thoughts, reasoningTime, isStreaming: isLive };
  return [{ item: { type: "reasoning_block", content } }, ...items];
}
