import type { LanguageModelV3TextPart } from "@ai-sdk/provider";
import type { MessagePart } from "./messageParts";
import type { SaidText } from "./providerState";
import type { Reader } from "./reader";

/** Marks each text of an answer as a remark or as the final answer, since some models need these marks. */
export function withPhases(
  parts: MessagePart[],
  said: SaidText[] | undefined,
  reader: Reader,
): MessagePart[] {
  if (said) return said.some(({ phase }) => phase) ? cutAsSaid(parts, said) : parts;
  if (!reader.hasPhases) return parts;
  // Without the model's own marks, a text before a tool call counts as a remark.
  const lastCall = parts.findLastIndex(({ type }) => type === "tool-call");
  return parts.map((part, at) =>
    part.type === "text" ? inPhase(part.text, at < lastCall ? "commentary" : "final_answer") : part,
  );
}

/** Splits texts into the pieces that the model wrote, each with its phase. */
function cutAsSaid(parts: MessagePart[], said: SaidText[]): MessagePart[] {
  const left = said.filter(({ length }) => length > 0);
  return parts.flatMap((part): MessagePart[] => {
    if (part.type !== "text") return [part];
    const pieces: MessagePart[] = [];
    for (let at = 0; at < part.text.length; ) {
      const { length, phase }: SaidText = left.shift() ?? { length: part.text.length };
      pieces.push(inPhase(part.text.slice(at, at + length), phase));
      at += length;
    }
    return pieces;
  });
}

const inPhase = (text: string, phase: string | undefined): LanguageModelV3TextPart => ({
  type: "text",
  text,
  providerOptions: { openai: { phase } },
});
