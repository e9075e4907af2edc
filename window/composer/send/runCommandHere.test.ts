/*
 * Checks which messages `findOwnCommand` takes for a built-in command: upper case doesn't matter,
 * words need an `argumentHint`, and a line break among them makes it return undefined.
 */
import { expect, it } from "vitest";
import { findOwnCommand } from "./runCommandHere";

const commands = [
  { name: "docs", type: "builtin" },
  { name: "rename", type: "builtin", argumentHint: "<title>" },
  { name: "fix", type: "file" },
] as unknown as Parameters<typeof findOwnCommand>[1];

it.each([
  ["/docs ", "docs"],
  ["/docs lacks an index", undefined],
  ["/Rename A new title", "rename"],
  ["/rename x in this:\n\nconst x = 1", undefined],
  ["/fix", undefined],
])("takes %j for the program's own command %s", (text, name) =>
  expect(findOwnCommand(text, commands)?.name).toBe(name),
);
