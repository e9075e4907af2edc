/*
 * Compares indented replies with their tidied form, where text lies at most three columns deep
 * within its list item.
 */
import { expect, it } from "vitest";
import { tidyReply } from "./tidyReply";

// A tab counts as four columns, so "\tb" comes out with three blanks.
it.each([
  ["a deep line", "a\n\tb\n      c", "a\n   b\n   c"],
  ["a fenced block", "```py\ndef f():\n    return 1\n```\n    x", "```py\ndef f():\n    return 1\n```\n   x"],
  [
    "code and sub-items of a list",
    "1. a\n    ```py\n    if x:\n        y\n    ```\n    - b\n        - c\n          text",
    "1. a\n    ```py\n    if x:\n        y\n    ```\n    - b\n        - c\n          text",
  ],
  ["code with the line ends of Windows", "```\r\n      a\r\n```", "```\r\n      a\r\n```"],
  ["text after a list", "- a\n\nb\n    c", "- a\n\nb\n   c"],
])("keeps the form of %s", (_what, given, shown) => {
  expect(tidyReply(given)).toBe(shown);
});
