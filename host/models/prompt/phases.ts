import type { LanguageModelV3TextPart } from "@ai-sdk/provider";
import type { MessagePart } from "./messageParts";
import type { SaidText } from "./providerState";
import type { Reader } from "./reader";

/**
 * Some models mark each text of an answer as a remark or as the final answer, and need these marks when the answer is
 * sent back to them. This adds the marks.
 */
export function withPhases(
  parts: MessagePart[],
  said: SaidText[] | undefined,
  reader: Reader,
): MessagePart[] {
  if (said) return said.some(({ phase }) => phase) ? cutAsSaid(parts, said) : parts;
  if (!reader.hasPhases) return parts;
  // If the marks that the model itself set aren't known, each text before the last tool call counts as a remark.
  const lastCall = parts.findLastIndex(({ type }) => type === "tool-call");
  return parts.map((part, at) =>
    part.type === "text" ? inPhase(part.text, at < lastCall ? "commentary" : "final_answer") : part,
  );
}

/** Splits the answer's text into the pieces that the model wrote, and gives each piece the mark that the model set. */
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
