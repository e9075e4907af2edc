/*
 * Checks the order and completeness of answers in a draft, and the removal of option lists from
 * the text before a question. Both parts call plain functions on data built here, without
 * rendering a dialog.
 */
import { expect, it } from "vitest";
import type { ResponseContentItem, ToolPayload } from "../../../contract";
import { cleanOptionLists } from "./optionLists";
import { nextStep, toAnswers } from "./questionAnswers";
import { createQuestionDraft, OTHER } from "./questionDraftStore";

const options = ["A", "B", "C"].map((label) => ({ label }));

it("joins what was chosen in its order, with the user's own words last", () => {
  const questions = [
    { question: "Which?", options, multiSelect: true },
    { question: "One?", options },
    { question: "Free?" },
  ];
  const draft = createQuestionDraft(questions);
  // Starting from the last question, nothing follows and all are open, so there is no step.
  expect(nextStep(questions, draft, 2)).toBeUndefined();
  // Question 1 has `OTHER` with only blanks as its text, so it still counts as open in the next
  // two checks.
  draft.selections = { 0: ["C", OTHER, "A"], 1: OTHER };
  draft.otherTexts = { 0: " later ", 1: "  " };
  draft.freeTexts = { 2: " text " };
  expect(nextStep(questions, draft, 0)).toBe(1);
  expect(nextStep(questions, draft, 2)).toBeUndefined();
  draft.selections[1] = "B";
  // Nothing is open any more, so the step is simply 0 + 1.
  expect(nextStep(questions, draft, 0)).toBe(1);
  expect(nextStep(questions, draft, 2)).toBe("submit");
  expect(toAnswers(questions, draft).map(({ answer }) => answer)).toEqual(["C, A, later", "B", "text"]);
});

const ask = (given: ToolPayload["args"]): ResponseContentItem => ({
  type: "tool_event",
  content: {
    eventType: "call",
    toolName: "AskUserQuestion",
    toolCallId: "q",
    payload: { args: given },
    timestamp: "",
  },
});
/**
 * Builds the reply text that comes before the question.
 */
const text = (content: string): ResponseContentItem => ({ type: "raw_text", content });

// The second column is the text expected to remain. Where it is undefined, the default parameter
// takes the written text, so nothing may be removed: these entries say more than the options do,
// or something else.
it.each([
  ["Which way do you prefer?\n\nA) Left\nB) Right", ""],
  ["I read the code. 1. Left\n2. Right", "I read the code."],
  ["Some thoughts.\n\nPick one:\n- **Left**: the sea\n- **Right** (recommended)", "Some thoughts."],
  ["Ready.\nOption A: left\n\nOption B: right\n\nTell me.", "Ready.\n\nTell me."],
  ["Only 1. left", "Only 1. left"],
  ["Two things. 1. It leaks\n2. It is slow\n\nWhich one first?", undefined],
  ["Pick:\n- Left\n- Right, which takes three weeks and a new server", undefined],
  ["Pick:\n- **Left**: to the sea, see `map.md`\n- **Right**", undefined],
  ["A) Left — recommended\nB) Right", undefined],
  ["Pick:\n1. Left to the sea ⚠️\n2. Right", undefined],
  ["Pick:\n- Left\n- Right\n  It deletes the old data.", undefined],
  ["Both are broken:\n- The sea\n- Right", undefined],
])("leaves the options of %j to the dialog, and nothing else", (written, shown = written) => {
  // The note in brackets isn't part of the option's name, so an entry may name "Right" with or
  // without it.
  const offered = [{ label: "Left", description: "To the sea" }, { label: "Right (Recommended)" }];
  const question = ask({ questions: [{ question: "Which?", options: offered }] });
  expect(cleanOptionLists([text(written), question])).toEqual([text(shown), question]);
  // The same text stays whole before a question without options, since the dialog then has no list
  // to show in its place.
  const open = [text(written), ask({ questions: [{ question: "Which?" }] })];
  expect(cleanOptionLists(open)).toEqual(open);
});
