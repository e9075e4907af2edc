import type { AssistantMessageData, ProviderMessage } from "../../../../contract";
import { reasoningBodies, segmentText } from "../../tools/replySegments";
import { stripMinimaxMarkers } from "./cleanText";

/** The model's thoughts before its answer. Some models need to read them again. */

const CUT = "...";
const LONGEST = 8000;

const truncateToTail = (text: string): string =>
  text.length > LONGEST ? CUT + text.slice(CUT.length - LONGEST) : text;

function assistantReasoningText({ reasoningData, responseContent }: AssistantMessageData): string {
  const noted = reasoningBodies(reasoningData?.reasoningText);
  const text = noted.trim()
    ? noted
    : (responseContent ?? []).map((one) => (one.type === "reasoning_block" ? segmentText(one) : "")).join("");
  return stripMinimaxMarkers(text);
}

type ReasoningField = Pick<ProviderMessage, "reasoning_content">;

/** The thoughts as a field of a message. If they are too long, only the end is kept, which matters most. */
export const reasoningFieldOf = (text: string): ReasoningField =>
  text ? { reasoning_content: truncateToTail(text) } : {};

export const reasoningField = (data: AssistantMessageData): ReasoningField =>
  reasoningFieldOf(assistantReasoningText(data));

export function attachReasoningToLastAssistant(
  messages: ProviderMessage[],
  data: AssistantMessageData,
): ProviderMessage[] {
  const last = messages.findLastIndex(({ role }) => role === "assistant");
  const field = reasoningField(data);
  return last < 0 || !field.reasoning_content
    ? messages
    : messages.with(last, { ...messages[last], ...field });
}
