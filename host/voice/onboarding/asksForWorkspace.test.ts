import { expect, it } from "vitest";
import { asksForWorkspace, refuses } from "./asksForWorkspace";

it.each([
  ["Let's just get started", true],
  ["Please set up a workspace for it.", true],
  ["Skip the questions", true],
  ["Please don't create a workspace yet", false],
  ["Do not open the workspace", false],
  ["Skip this question", false],
  ["What happens when you open a workspace?", false],
  ["An app that counts herons", false],
])("takes only a plain wish for one: %s", (words, isWish) => expect(asksForWorkspace(words)).toBe(isWish));

it.each(["No, thanks", "Bitte noch nicht", "Pas encore", "いいえ、まだです"])(
  "hears a no in the window's languages: %s",
  (words) => expect(refuses(words)).toBe(true),
);
