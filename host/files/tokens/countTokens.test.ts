import { expect, it } from "vitest";
import { countTokens } from "./countTokens";

it("counts the tokens of a text, also of one that reads like a mark of the vocabulary", () => {
  expect(countTokens("export const answer = 42;\n")).toBe(7);
  expect(countTokens("<|endoftext|>")).toBe(7);
});
