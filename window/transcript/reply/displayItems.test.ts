import { expect, it } from "vitest";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayItems } from "./displayItems";

const text = (content: string, turnStart?: true): ResponseContentItem => ({
  type: "raw_text",
  content,
  ...(turnStart && { turnStart }),
});
const tool = { type: "tool_event", content: { toolName: "Read" } } as ResponseContentItem;
const code = { type: "code_block", content: { language: "", text: "" } } as ResponseContentItem;

const show = (...responseContent: ResponseContentItem[]) =>
  toDisplayItems({ responseContent }, false).map(({ item, storedIndex }) => [
    storedIndex,
    item.type === "raw_text" ? item.content : item.type,
  ]);

it("joins sentences that tool calls cut", () => {
  expect(show(text("I look at"), tool, text(" the file"), tool, text("and more."), text("Done."))).toEqual([
    [0, "I look at the fileand more."],
    [1, "tool_event"],
    [3, "tool_event"],
    [5, "Done."],
  ]);
  expect(show(text("A full stop. "), tool, text("Next"))).toHaveLength(3);
  expect(show(text("No end"), tool, text("here", true))).toHaveLength(3);
  expect(show(text("No end"), code, text("here"))).toHaveLength(3);
});

it("puts thoughts that are stored apart first", () => {
  const reasoningData = { reasoningText: [{ body: "Hm" }], reasoningTime: 3 };
  const [thought, answer] = toDisplayItems({ responseContent: [text("Yes.")], reasoningData }, true);
  expect(thought).toMatchObject({ item: { content: { reasoningTime: 3, isStreaming: true } } });
  expect([thought.storedIndex, answer.storedIndex]).toEqual([undefined, 0]);
});
