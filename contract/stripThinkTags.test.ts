/*
 * Checks which text counts as thoughts and which spacing survives their removal.
 */
import { expect, it } from "vitest";
import { stripThinkTags } from "./stripThinkTags";

// The last row keeps its trailing spaces, since text without a tag returns before the trim.
it.each([
  ["a <think>x</think> b", "a b"],
  ["reasoning</THINK>answer", "answer"],
  ["answer<think>unfinished", "answer"],
  ["<think>x</think>a\n    b  c", "a\n    b  c"],
  ["<think>x</think>It ends with `</think>`.", "It ends with `</think>`."],
  ["1. ```html\n   <think>\n   ```\nwraps  `<think>`", "1. ```html\n   <think>\n   ```\nwraps  `<think>`"],
  ["no  tags  ", "no  tags  "],
])("takes the thoughts out of %j", (given, answer) => expect(stripThinkTags(given)).toBe(answer));
