/*
 * Checks that the composer's estimate follows what the next prompt holds: summaries replace what
 * they cover, and long tool results count in full just while the prompt keeps them.
 */
import { expect, it } from "vitest";
import type { AssistantMessageData, ChatMessage } from "../../../contract";
import { chatOf, compactNode, replyData, said, used } from "../testing/replies";
import {
  createEstimator,
  getEffectiveChatHistoryForTokenCounting as effectiveHistory,
} from "./estimationText";

it("counts a summary in the place of what it covers", () => {
  // The first two messages have the ids m1 and m2, which the summary names as covered, so its own
  // text and the later message remain.
  const chat = chatOf("Old", [said("Old too")], compactNode("c", "Sum", ["m1", "m2"]), "New");
  const counted = effectiveHistory(chat);
  expect(counted.map(createEstimator(counted))).toEqual(["Sum", "New"]);
});

const long = Array.from({ length: 2000 }, (_, index) => `line ${index}`).join("\n");
const segments = [
  used("r", "Read", { args: { file_path: "a.ts" }, result: long }),
  used("b", "Bash", { args: { command: "ls" }, result: long }),
  said("Seen"),
];
/**
 * The same reply in the provider's form, with the same ids and results, so both forms must give
 * the same counts.
 */
const rawReply: Partial<AssistantMessageData> = {
  rawContentBlocks: [
    { type: "tool_use", id: "r", name: "Read", input: { file_path: "a.ts" } },
    { type: "tool_use", id: "b", name: "Bash", input: { command: "ls" } },
    { type: "text", text: "Seen" },
  ],
  toolResults: ["r", "b"].map((id) => ({ type: "tool_result", tool_use_id: id, content: long })),
};

it.each<[string, Partial<AssistantMessageData>]>([
  ["its segments", {}],
  ["the provider's own blocks", rawReply],
])("counts a result as the next prompt holds it, of a reply kept as %s", (_, data) => {
  const chat = chatOf("Look", segments, "On", [said("Seen")]).map((message) =>
    message.id === "m2" ? { ...message, messageData: replyData(segments, data) } : message,
  ) as ChatMessage[];
  // Splitting at the full text gives one piece more than its occurrences, hence the 1 taken off.
  const timesInFull = (options?: Parameters<typeof createEstimator>[2]) =>
    createEstimator(chat, {}, options)(chat[1]).split(long).length - 1;
  // While m2 is the active reply, both results stand in full. Once it isn't, neither does, though
  // the reply's own words still count.
  expect(timesInFull({ activeAssistantMessageId: "m2" })).toBe(2);
  expect(timesInFull()).toBe(0);
  expect(createEstimator(chat)(chat[1])).toMatch(/Seen/);
});
