/*
 * Feeds hand-made loop events to a transcript and checks how they are merged into segments.
 */
import { expect, it } from "vitest";
import { Transcript } from "./transcript";

it("keeps an answer in one piece that broke off and went on after new thoughts", () => {
  const transcript = new Transcript();
  const say = (type: "content" | "reasoning", text: string) => transcript.take({ delta: { type, text } });
  say("reasoning", "Hm.");
  say("content", "I found");
  transcript.take({ textGoesOn: true });
  say("reasoning", "Where was I?");
  say("content", " it");
  say("content", ".");
  // The answer has gone on by now, so this thought closes the text and "Yes." begins a new one.
  say("reasoning", "Is that all?");
  say("content", "Yes.<call");
  transcript.take({ textTakenBack: "<call" });
  transcript.take({ textGoesOn: false });
  say("content", "Done.");
  const texts = transcript.segments.flatMap(({ type, content }) => (type === "raw_text" ? content : []));
  expect(texts).toEqual(["I found it.", "Yes.", "Done."]);
});

it("keeps a tool's result once", () => {
  const transcript = new Transcript();
  const call = { toolCallId: "1", name: "Read" };
  transcript.take({ toolCall: call });
  transcript.take({ toolResult: { ...call, raw: "It says 4711." } });
  // Splitting gives two parts only if the result occurs exactly once: the call and its result
  // share one segment.
  expect(JSON.stringify(transcript.segments).split("4711")).toHaveLength(2);
});
