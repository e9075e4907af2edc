import { expect, it } from "vitest";
import { Transcript } from "./transcript";

it("keeps an answer in one piece that broke off and went on after new thoughts", () => {
  const transcript = new Transcript();
  const say = (type: "content" | "reasoning", text: string) => transcript.take({ delta: { type, text } });
  say("reasoning", "Hm.");
  say("content", "I found");
  transcript.take({ transientRetry: { attempt: 2, maxAttempts: 7, kind: "connection", retryInMs: 1000 } });
  say("reasoning", "Where was I?");
  say("content", " it.");
  say("reasoning", "Is that all?");
  transcript.take({ transientRetry: { attempt: 1, maxAttempts: 1, kind: "silent", retryInMs: 0 } });
  say("content", "Yes.");
  const texts = transcript.segments.flatMap(({ type, content }) => (type === "raw_text" ? content : []));
  expect(texts).toEqual(["I found it.", "Yes."]);
});
