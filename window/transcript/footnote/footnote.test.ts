/*
 * Checks the text that is copied from a reply, and the facts about a reply on which the footnote
 * bases its amounts, notes and buttons.
 */
import { expect, it } from "vitest";
import type { ChatMessage, ResponseContentItem } from "../../../contract";
import { copyableReply } from "./formatMessageAsMarkdown";
import {
  hasPartialResponse,
  hasPendingPermissionInContent,
  isBillingNotice,
  isContextOverflowNotice,
  shownCost,
  shownTokens,
} from "./replyFacts";

/**
 * The cast allows a message with only the fields needed here. Each reply gets one thought, which
 * is why the copied text begins with REASONING.
 */
const reply = (responseContent: ResponseContentItem[]) =>
  ({
    messageData: { responseContent, reasoningData: { reasoningText: [{ header: "Plan", body: "Think" }] } },
  }) as unknown as ChatMessage;

// One reply covers several rules: text up to a stray closing think tag is dropped, a tool event
// doesn't split the sentence around it, `turnStart` begins a new paragraph, and blank lines in
// code stay.
it("copies a reply as markdown, with its edits when asked for", () => {
  const message = reply([
    { type: "raw_text", content: "Hm.</think>I'll" },
    { type: "tool_event", content: {} } as ResponseContentItem,
    { type: "raw_text", content: " read:\n- a.ts" },
    {
      type: "raw_text",
      turnStart: true,
      content: 'Done.\n<file name="a.ts" description="x">\ncode\n</file>',
    },
    { type: "code_block", content: { language: "js", text: "a()\n\n\nb()" } },
    {
      type: "file_edit",
      content: { filepath: "a.ts", filename: "a.ts", editDescription: "Change", editContent: "b()" },
    },
  ]);
  expect(copyableReply(message, false)).toBe(
    "REASONING\nPlan\nThink\n\nI'll read:\n- a.ts\n\nDone.\n\n```js\na()\n\n\nb()\n```",
  );
  // With edits, the file block keeps its tag, since that has both a name and a description.
  expect(copyableReply(message, true)).toMatch(/<file name="a.ts"[\s\S]*FILE EDIT: a.ts — Change\nb\(\)$/);
});

// Discarded amounts are added: 1000 and 234 prompt tokens give 1234. An unknown cost stays
// undefined instead of becoming 0.
it("adds up what a reply cost with what was thrown away", () => {
  expect(shownCost({ cost: { amount: 0.0123, isEstimation: false }, discardedCost: 0.002 })).toBeCloseTo(
    0.0143,
  );
  expect(shownCost({})).toBeUndefined();
  expect(
    shownTokens({
      usage: { promptTokens: 1000, completionTokens: 5 },
      discardedTokens: { promptTokens: 234, completionTokens: 0 },
    }),
  ).toEqual({ input: 1234, output: 5 });
});

// The number 402 counts only as the error's status and only for the one provider. In the last row
// it's a number of seconds.
it.each([
  ["Error 402 Payment Required", "Vantre", true],
  ["Error 402 Payment Required", "OpenAI", false],
  ["Error 500 Server", "Vantre", false],
  ["Response timed out after 402 s", "Vantre", false],
])("asks to add credit after %j of %s: %s", (text, provider, expected) => {
  expect(isBillingNotice(text, provider)).toBe(expected);
});

// Status 429 means too many requests, which a shorter conversation isn't offered for, even though
// the text speaks of a token limit.
it("offers a shorter conversation only where that helps", () => {
  expect(isContextOverflowNotice("Error 400 maximum context length is 8192 tokens")).toBe(true);
  expect(isContextOverflowNotice("Error 429 token limit exceeded")).toBe(false);
  const event = { type: "tool_event", content: { payload: { permissionRequired: true } } };
  expect(hasPendingPermissionInContent([event as ResponseContentItem])).toBe(true);
});

it("counts thoughts as the begin of a reply, and blank text not", () => {
  const thoughts = { reasoningText: [{ body: "Hm." }], reasoningTime: 1, isStreaming: false };
  expect(hasPartialResponse([{ type: "raw_text", content: " " }])).toBe(false);
  expect(hasPartialResponse([{ type: "reasoning_block", content: thoughts }])).toBe(true);
});
