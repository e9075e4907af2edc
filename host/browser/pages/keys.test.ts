/*
 * Checks that `readKey` turns written shortcuts into editing commands and leaves other keys plain.
 */
import { expect, it } from "vitest";
import { readKey } from "./keys";

it("takes the shortcuts for editing of every system", () => {
  for (const written of ["Control+a", "Meta+a", "cmd+A"])
    expect(readKey(written)).toMatchObject({ code: "KeyA", commands: ["selectAll"], text: undefined });
  expect(readKey("Control+c")).toMatchObject({ modifiers: 2, commands: ["copy"] });
  expect(readKey("Meta+c")).toMatchObject({ modifiers: 4, commands: ["copy"] });
  // An editing command needs Control or Meta alone, so adding Shift leaves none.
  expect(readKey("Control+Shift+a")?.commands).toBeUndefined();
  expect(readKey("a")).toMatchObject({ modifiers: 0, text: "a" });
});
