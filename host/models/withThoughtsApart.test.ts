/*
 * Checks that thoughts in front of an answer are split off in the same way, whatever the size of
 * the pieces in which the text arrives.
 */
import { expect, it } from "vitest";
import type { ModelPart } from "./modelCall";
import { withThoughtsApart } from "./withThoughtsApart";

it.each([
  [
    "<think>\nTwo < three.\n\nSo: yes.\n</think>\n\nYes, `<think>` </think> 2.",
    "\nTwo < three.\n\nSo: yes.",
    "\n\nYes, `<think>` </think> 2.",
  ],
  ["\n<think>\n\n</think>Yes.", "", "Yes."],
  ["<think>It breaks <off", "It breaks <off", ""],
  ["<thin air>", "", "<thin air>"],
  ["The tag <think>a</think>", "", "The tag <think>a</think>"],
  ["<th", "", "<th"],
])("reads %j as thoughts and an answer, however it's divided", async (answer, thoughts, text) => {
  // With size 1 each tag is spread over many parts, with the full length it comes in one.
  for (const size of [1, 5, answer.length]) {
    async function* parts(): AsyncGenerator<ModelPart> {
      for (let at = 0; at < answer.length; at += size)
        yield { type: "text", text: answer.slice(at, at + size) };
      // A part that isn't text releases what is still held. Without it, "<th" would stay held as a
      // possible tag.
      yield { type: "tool-start", id: "1", name: "Read" };
    }
    const read = { reasoning: "", text: "" };
    for await (const part of withThoughtsApart(parts()))
      if (part.type === "text" || part.type === "reasoning") read[part.type] += part.text;
    expect(read).toEqual({ reasoning: thoughts, text });
  }
});
