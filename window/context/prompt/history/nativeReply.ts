/*
 * Rebuilds the exchange of model answers and tool results from a stored reply. The reply is read
 * unit by unit, and a writer collects text, thoughts and calls until the next answer begins, then
 * emits an assistant message and a user message with its results. Units before the cut of a
 * summary written during the turn lose their prose, and calls that the summary covers are left
 * out. The outcomes of proposed edits come last.
 */
import type { ContentBlock, ProviderMessage, ResponseContentItem } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { iterateContextUnits } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import { coveredToolCallIdsOf } from "../../compaction/summaryText/conversationSummaryBlock";
import { segmentToPromptText } from "../text/messageText";
import { attachReasoningToLastAssistant, reasoningFieldOf } from "../text/reasoning";
import { describeOutcomes, proposalsIn, proposalText } from "./proposals";
import { callsOfReply, readCall, type ToldCall } from "./toolEvents";

/**
 * Writes a reply as it was sent in its own turn: each answer of the model with its text and calls, followed by the
 * results. Only results may be replaced by short notes.
 */
export function emitNativeToolHistory(
  message: AssistantMessage,
  isWhole: (toolCallId: string) => boolean,
): ProviderMessage[] {
  const { id, messageData: data } = message;
  const { intraTurnSummary } = data;
  const cut = intraTurnSummary ? resolveIntraTurnCutIndex(data, intraTurnSummary) : 0;
  const covered = coveredToolCallIdsOf(data);
  const calls = new Set(callsOfReply(data));
  const writer = createReplyWriter();
  let index = 0;
  for (const unit of iterateContextUnits(data)) {
    // The counter advances for tool units too, since the cut is an index over both kinds. A call
    // before the cut is still written unless its id is covered.
    const isSummarized = index++ < cut;
    if (unit.endsOnToolResult) {
      for (const event of unit.toolEvents)
        if (calls.has(event) && !covered.has(event.toolCallId))
          writer.addCall(readCall(event), isWhole(event.toolCallId));
    } else if (!isSummarized) addProse(writer, unit.segment);
  }
  const messages = writer.finish();
  const outcomes = describeOutcomes(id, proposalsIn(data.responseContent));
  if (outcomes) messages.push({ role: "user", content: outcomes });
  // The reply's reasoning as a whole is attached only if no message got its own, so that it isn't
  // sent twice.
  return messages.some(({ reasoning_content }) => reasoning_content)
    ? messages
    : attachReasoningToLastAssistant(messages, data);
}

function addProse(writer: ReturnType<typeof createReplyWriter>, segment: ResponseContentItem): void {
  if (segment.type === "reasoning_block") return writer.addReasoning(segmentToPromptText(segment));
  // The edits that tools made are part of their calls, so only proposed edits are written here.
  const text =
    segment.type === "file_edit"
      ? proposalsIn([segment]).map(proposalText).join("")
      : segmentToPromptText(segment);
  if (text.trim()) writer.addText(text);
}

/**
 * Holds the answer being built. Text, a call a of answer 1, a call b of answer 1 and a call c of
 * answer 2 give an assistant message with the text, a and b, a user message with two results, then
 * c and its result.
 */
function createReplyWriter() {
  const messages: ProviderMessage[] = [];
  let said: ContentBlock[] = [];
  let results: ContentBlock[] = [];
  let thoughts = "";
  let answerId: string | undefined;

  function endAnswer(): void {
    const [first] = said;
    const content = said.length === 1 && first.type === "text" ? first.text : said;
    if (said.length) messages.push({ role: "assistant", content, ...reasoningFieldOf(thoughts) });
    if (results.length) messages.push({ role: "user", content: results });
    // Thoughts that came without text or calls are kept for the next answer.
    if (said.length) thoughts = "";
    said = [];
    results = [];
  }
  /** Begins the model's next answer if there were results since its last text. */
  const goOn = (): void => {
    if (results.length) endAnswer();
  };

  return {
    addReasoning: (text: string): void => {
      goOn();
      thoughts += text;
    },
    addText: (text: string): void => {
      goOn();
      said.push({ type: "text", text });
    },
    addCall: ({ event, whole, short, isError }: ToldCall, isWhole: boolean): void => {
      const { toolCallId: id, toolName: name = "unknown", payload, evicted } = event;
      // Parallel calls share an answer id and stay in one message. The first call after text joins
      // that text, as there are no results yet to end the answer.
      if (payload?.answerId !== answerId) goOn();
      answerId = payload?.answerId;
      said.push({ type: "tool_use", id, name, input: payload?.args ?? {} });
      results.push({
        type: "tool_result",
        tool_use_id: id,
        content: isWhole && !evicted ? whole : short,
        ...(isError && { is_error: true }),
      });
    },
    // Writes out the last answer, which nothing after it has ended.
    finish: (): ProviderMessage[] => {
      endAnswer();
      return messages;
    },
  };
}
