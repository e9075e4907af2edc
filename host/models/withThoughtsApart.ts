import type { ModelPart } from "./modelCall";

const BEGIN = "<think>";
const END = "</think>";
/** Matches `END` with all that follows, or what may be its beginning. Blanks before it don't count as thoughts. */
const FROM_END = /\s*(<\/think>[\s\S]*|<[^<>]{0,6}|)$/;

/**
 * Some local servers leave a model's thoughts in its answer, as `<think>…</think>` at the beginning. This returns them
 * as reasoning, like those of other models.
 */
export async function* withThoughtsApart(parts: AsyncIterable<ModelPart>): AsyncGenerator<ModelPart> {
  let place: "begin" | "thoughts" | "answer" = "begin";
  /** text that isn't returned yet, since the rest of a tag may follow */
  let held = "";
  for await (const part of parts) {
    if (part.type !== "text" || place === "answer") {
      if (held) yield { type: place === "thoughts" ? "reasoning" : "text", text: held };
      held = "";
      yield part;
      continue;
    }
    held += part.text;
    if (place === "begin") {
      const begun = held.trimStart();
      if (begun.length < BEGIN.length && BEGIN.startsWith(begun)) continue;
      place = begun.startsWith(BEGIN) ? "thoughts" : "answer";
      if (place === "thoughts") held = begun.slice(BEGIN.length);
    }
    if (place === "thoughts") {
      const thoughts = held.replace(FROM_END, "");
      if (thoughts) yield { type: "reasoning", text: thoughts };
      held = held.slice(thoughts.length);
      const end = held.indexOf(END);
      if (end < 0) continue;
      held = held.slice(end + END.length);
      place = "answer";
    }
    if (held) yield { type: "text", text: held };
    held = "";
  }
}
