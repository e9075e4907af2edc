/*
 * Checks that extractFinalRunText returns the run's own last reply, not one from a later
 * conversation.
 */
import { expect, test } from "vitest";
import type { ChatMessage } from "../../../contract";
import { extractFinalRunText } from "./extractFinalRunText";

test("a run's final output stays what the run said when the user talks on", () => {
  const message = (at: number, text?: string) =>
    ({
      isUser: text === undefined,
      // As the host sends it.
      timestamp: new Date(at).toISOString(),
      messageData: { responseContent: [{ type: "raw_text", content: text }] },
    }) as unknown as ChatMessage;
  // With 10 as the end, the messages at 20 and 21 are dropped. With 0, only the first two stay,
  // thanks to their place.
  const messages = [message(1), message(2, "The report"), message(20), message(21, "You are welcome!")];
  expect(extractFinalRunText(messages, 10)).toBe("The report");
  // The clock was set back during the run.
  expect(extractFinalRunText(messages, 0)).toBe("The report");
});
