import type { ModelPart } from "../../models/modelCall";

const START = "<think>";
const END = "</think>";

/** Leaves out the thoughts with which some local models begin the text of their answer. */
export async function* withoutThoughts(parts: AsyncIterable<ModelPart>): AsyncGenerator<ModelPart> {
  let text = "";
  let hasBegun = false;
  for await (const part of parts) {
    if (part.type !== "text" || hasBegun) {
      yield part;
      continue;
    }
    text = (text + part.text).trimStart();
    if (text.startsWith(START) && text.includes(END))
      text = text.slice(text.indexOf(END) + END.length).trimStart();
    hasBegun = !text.startsWith(START) && !START.startsWith(text);
    if (hasBegun) yield { type: "text", text };
  }
}
