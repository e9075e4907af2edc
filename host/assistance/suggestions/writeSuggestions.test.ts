/*
 * Tests how suggestions are read from a model's free-form answer.
 */
import { expect, it } from "vitest";
import { readSuggestions } from "./writeSuggestions";

const one = (kind: string) => ({ kind, emoji: "🚀", title: "T", prompt: `P ${kind}` });

it("takes one suggestion of each kind, in the order of the places, whatever stands around the list", () => {
  // Out of order, with an unknown kind, a duplicate and an entry without title or prompt: of five
  // entries, two are left.
  const list = [
    one("stretch"),
    one("other"),
    one("continuation"),
    one("continuation"),
    { kind: "project-state" },
  ];
  const answer = `Here you are:\n\`\`\`json\n${JSON.stringify(list)}\n\`\`\``;
  expect(readSuggestions(answer)).toEqual([one("continuation"), one("stretch")]);
});

it.each(["I can't do that.", "[]", '[{"kind":"stretch"}]'])("refuses an answer without any: %s", (answer) => {
  expect(() => readSuggestions(answer)).toThrow();
});
