import type { LanguageModelV3ToolCallPart, LanguageModelV3ToolResultPart } from "@ai-sdk/provider";
import type { MessagePart } from "./messageParts";
import type { Reader } from "./reader";
import { wireId } from "./wireId";

export interface Turn {
  role: "user" | "assistant";
  parts: MessagePart[];
}

/**
 * Changes a conversation so that every provider accepts it: the turns of the user and the assistant alternate, and the
 * first and the last turn are the user's.
 */
export function orderTurns(messages: Turn[], reader: Reader): Turn[] {
  const turns: Turn[] = [];
  for (const { role, parts } of messages) {
    if (!parts.length) continue;
    if (turns.at(-1)?.role !== role) turns.push({ role, parts: [] });
    turns[turns.length - 1].parts.push(...parts);
  }
  if (turns[0]?.role !== "user") turns.unshift(said("The conversation so far:"));
  if (turns.at(-1)?.role !== "user") turns.push({ role: "user", parts: [] });
  pairCalls(turns, reader);
  const end = turns.at(-1) as Turn;
  if (!end.parts.length) end.parts.push(...said("Continue.").parts);
  return reader.answersResults ? turns.flatMap(answerResults) : turns;
}

/**
 * A turn can contain tool results, and after them a message from the user. Some models refuse this. For them, an
 * invented answer of the assistant is put between the two.
 */
function answerResults(turn: Turn): Turn[] {
  const results = turn.parts.filter(isResult);
  const rest = turn.parts.slice(results.length);
  return results.length && rest.length
    ? [
        { role: "user", parts: results },
        { role: "assistant", parts: [{ type: "text", text: "I see what came of it." }] },
        { role: "user", parts: rest },
      ]
    : [turn];
}

const said = (text: string): Turn => ({ role: "user", parts: [{ type: "text", text }] });

const isCall = (part: MessagePart): part is LanguageModelV3ToolCallPart => part.type === "tool-call";
export const isResult = (part: MessagePart): part is LanguageModelV3ToolResultPart =>
  part.type === "tool-result";

/**
 * Makes sure that each tool call has exactly one result. The call and its result get the same id, which no other call
 * has.
 */
function pairCalls(turns: Turn[], { numbersCalls }: Reader): void {
  let count = 0;
  const used = new Map<string, number>();
  turns.forEach((turn, index) => {
    if (turn.role !== "user") return;
    const asked = turns[index - 1]?.parts.filter(isCall) ?? [];
    const results = turn.parts.filter(isResult);
    const answers = asked.map((call): MessagePart => {
      const at = results.findIndex((result) => result.toolCallId === call.toolCallId);
      const [result] = at < 0 ? [] : results.splice(at, 1);
      const times = used.get(call.toolCallId) ?? 0;
      used.set(call.toolCallId, times + 1);
      return {
        ...(result ?? missingResult),
        toolCallId: numbersCalls
          ? `functions.${call.toolName}:${count++}`
          : wireId(times ? `${call.toolCallId}#${times}` : call.toolCallId),
        toolName: call.toolName,
      };
    });
    const before = turns[index - 1];
    if (before) {
      let next = 0;
      before.parts = before.parts.map((part) =>
        isCall(part)
          ? { ...part, toolCallId: (answers[next++] as LanguageModelV3ToolResultPart).toolCallId }
          : part,
      );
    }
    turn.parts = [
      ...answers,
      ...results.map(
        (result): MessagePart => ({
          type: "text",
          text: `[Result of an earlier tool call]\n${textOf(result)}`,
        }),
      ),
      ...turn.parts.filter((part) => !isResult(part)),
    ];
  });
}

const missingResult: LanguageModelV3ToolResultPart = {
  type: "tool-result",
  toolCallId: "",
  toolName: "",
  output: { type: "error-text", value: "This call has no result: it was interrupted." },
};

function textOf({ output }: LanguageModelV3ToolResultPart): string {
  if (output.type === "text" || output.type === "error-text") return output.value;
  if (output.type !== "content") return "";
  return output.value.map((part) => (part.type === "text" ? part.text : "[file]")).join("\n");
}
