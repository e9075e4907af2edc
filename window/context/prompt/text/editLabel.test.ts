// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ResponseContentItem } from "../../../../contract";
import { formatMessageForSummary } from "../../compaction/interTurn/summaryInput";
import { connectContext } from "../../needs";
import { chatOf, said, used } from "../../testing/replies";
import { buildChatHistory } from "../history/buildChatHistory";

const edit = (toolCallId: string): ResponseContentItem => ({
  type: "file_edit",
  content: { filepath: "a.ts", filename: "a.ts", editDescription: "", editContent: "x", toolCallId },
});

// The reply opens with text in one case and with a tool call in the other, so the label has to
// hold up whichever kind of segment comes first.
it.each([
  ["in a reply of text", [said("Look:")]],
  ["beside tool calls", [used("read", "Read"), said("Look:")]],
])("a proposed edit %s is never told as made while the user hasn't accepted it", async (_where, before) => {
  connectContext.some({ editOutcome: () => "proposed" });
  // The edit `legacy:1` counts as a proposal. The edit `write` shares its id with the tool call
  // before it, so it counts as made by a tool, and the stubbed outcome doesn't apply to it.
  const [question, reply] = chatOf("Q", [...before, edit("legacy:1"), used("write", "Bash"), edit("write")]);
  const told = [
    JSON.stringify(await buildChatHistory([question, reply])),
    formatMessageForSummary(reply, {}),
  ];
  for (const text of told) {
    expect(text).toContain("the user hasn't accepted it, so the file is unchanged: a.ts]");
    // The one plain label belongs to the edit `write`. A second one would mean that the proposal
    // is told as made.
    expect(text.match(/\[File edited: a\.ts\]/g)).toHaveLength(1);
  }
});
