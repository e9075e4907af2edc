/*
 * Checks that an error becomes a readable sentence: known prefixes go, the first letter becomes a
 * capital, a full stop is added only if no end mark is there, and an empty rest gives a fixed
 * text.
 */
import { expect, test } from "vitest";
import { tidyRunErrorText } from "./tidyRunErrorText";

test.each([
  [new Error("error: timeout"), "Timeout."],
  ["Error invoking remote method 'chat:create-chat': Error: ENOSPC: no space left", "ENOSPC: no space left."],
  ["Stopped!", "Stopped!"],
  [undefined, "The run failed, with no details. Open it to take a look."],
  ["Error:  ", "The run failed, with no details. Open it to take a look."],
])("%s reads %s", (error, note) => {
  expect(tidyRunErrorText(error)).toBe(note);
});
