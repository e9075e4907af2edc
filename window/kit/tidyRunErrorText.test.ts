import { expect, test } from "vitest";
import { tidyRunErrorText } from "./tidyRunErrorText";

test.each([
  [new Error("error: timeout"), "Timeout."],
  ["Stopped!", "Stopped!"],
  [undefined, "The run failed, with no details. Open it to take a look."],
  ["Error:  ", "The run failed, with no details. Open it to take a look."],
])("%s reads %s", (error, note) => {
  expect(tidyRunErrorText(error)).toBe(note);
});
