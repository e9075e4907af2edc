import { expect, it } from "vitest";
import { agrees, asksForWorkspace, hesitates } from "./asksForWorkspace";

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

it.each([
  "No, thanks",
  "Bitte noch nicht",
  "Pas encore",
  "いいえ、まだです",
  "¿Qué es eso?",
  "それは何ですか",
])("hears that the user would rather wait: %s", (words) => expect(hesitates(words)).toBe(true));

it.each([
  ["Well, go on", true],
  ["Ja, gerne!", true],
  ["Sí, por favor", true],
  ["D'accord", true],
  ["si", true],
  ["はい、お願いします", true],
  ["Yes, but later", false],
  ["My name is Greta", false],
  ["Erklär mir das erst", false],
  ["Si j'ai bien compris", false],
  ["Ok?", false],
])("takes only a yes for one, in each of the window's languages: %s", (words, isYes) =>
  expect(agrees(words)).toBe(isYes),
);
