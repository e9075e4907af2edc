/*
 * Checks how stored reply parts become the items on screen: cut sentences are joined, code returns
 * to its text, and thoughts come first. Small builders make the parts, and `show` reduces the
 * result to texts and type names, so that order and joins are easy to compare.
 */
import { expect, it } from "vitest";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayItems } from "./displayItems";

const text = (content: string, turnStart?: true): ResponseContentItem => ({
  type: "raw_text",
  content,
  ...(turnStart && { turnStart }),
});
const tool = { type: "tool_event", content: { toolName: "Read" } } as ResponseContentItem;
const code = { type: "code_block", content: { language: "js", text: "a\n\nb\n" } } as ResponseContentItem;

const show = (...responseContent: ResponseContentItem[]) =>
  toDisplayItems({ responseContent }, false).map((item) =>
    item.type === "raw_text" ? item.content : item.type,
  );

it("joins sentences that tool calls cut", () => {
  // The first three texts join because neither of the first two ends with a closing sign. No blank
  // is added, hence "fileand". "Done." stays apart, since the text before it ends with a full stop
  // and it starts with a capital.
  expect(show(text("I look at"), tool, text(" the file"), tool, text("and more."), text("Done."))).toEqual([
    "I look at the fileand more.",
    "tool_event",
    "tool_event",
    "Done.",
  ]);
  expect(show(text("A full stop. "), tool, text("Next"))).toHaveLength(3);
  // The text has no end sign, but the start of a new turn prevents the join.
  expect(show(text("No end"), tool, text("here", true))).toHaveLength(3);
});

it("puts code that was stored apart back into its text", () => {
  const command = (hasRun: boolean, content: string): ResponseContentItem => ({
    type: "terminal_command",
    content: { hasRun, text: content },
  });
  // The three blanks before the command put its fence inside the list item, while "2. Then" forces
  // a line break before the second fence.
  const parts = [
    text("1. Do:\n   "),
    command(true, "cat <<X\n   a\n   X"),
    text("\n2. Then"),
    code,
    text("End"),
  ];
  expect(toDisplayItems({ responseContent: parts }, false)).toEqual([
    {
      type: "raw_text",
      content: "1. Do:\n   ```terminal\n   cat <<X\n   a\n   X\n   ```\n2. Then\n```js\na\n\nb\n```\nEnd",
      commandsRun: ["cat <<X\n   a\n   X"],
    },
  ]);
});

it("puts thoughts that are stored apart first", () => {
  const reasoningData = { reasoningText: [{ body: "Hm" }], reasoningTime: 3 };
  const [thought, answer] = toDisplayItems({ responseContent: [text("Yes.")], reasoningData }, true);
  expect(thought).toMatchObject({ content: { reasoningTime: 3, isStreaming: true } });
  expect(answer).toEqual(text("Yes."));
});
