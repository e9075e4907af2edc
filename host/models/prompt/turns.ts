import type { LanguageModelV3ToolCallPart, LanguageModelV3ToolResultPart } from "@ai-sdk/provider";
import type { MessagePart } from "./messageParts";
import { wireId } from "./wireId";

export interface Turn {
  role: "user" | "assistant";
  parts: MessagePart[];
}

/**
 * Makes a conversation that every provider takes: turns alternate, begin and end with the user, and each
 * tool call has exactly one result, at the beginning of the next turn.
 */
export function orderTurns(messages: Turn[]): Turn[] {
  const turns: Turn[] = [];
  for (const { role, parts } of messages) {
    if (!parts.length) continue;
    const last = turns.at(-1);
    if (last?.role === role) last.parts.push(...parts);
    else turns.push({ role, parts: [...parts] });
  }
  if (turns[0]?.role !== "user") turns.unshift(said("The conversation so far:"));
  if (turns.at(-1)?.role !== "user") turns.push({ role: "user", parts: [] });
  pairCalls(turns);
  const end = turns.at(-1) as Turn;
  if (!end.parts.length) end.parts.push(...said("Continue.").parts);
  return turns;
}

const said = (text: string): Turn => ({ role: "user", parts: [{ type: "text", text }] });

const isCall = (part: MessagePart): part is LanguageModelV3ToolCallPart => part.type === "tool-call";
const isResult = (part: MessagePart): part is LanguageModelV3ToolResultPart => part.type === "tool-result";

/** Also gives calls and results ids that are unique and fit every provider. */
function pairCalls(turns: Turn[]): void {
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
        toolCallId: wireId(times ? `${call.toolCallId}#${times}` : call.toolCallId),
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
