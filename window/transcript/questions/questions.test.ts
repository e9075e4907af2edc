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
  expect(nextStep(questions, draft, 2)).toBeUndefined();
  draft.selections = { 0: ["C", OTHER, "A"], 1: OTHER };
  draft.otherTexts = { 0: " later ", 1: "  " };
  draft.freeTexts = { 2: " text " };
  expect(nextStep(questions, draft, 0)).toBe(1);
  expect(nextStep(questions, draft, 2)).toBeUndefined();
  draft.selections[1] = "B";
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
const text = (content: string): ResponseContentItem => ({ type: "raw_text", content });

it.each([
  ["Which way do you prefer?\n\nA) Left\nB) Right", ""],
  ["I read the code. 1. First\n2. Second", "I read the code."],
  ["Some thoughts.\n\nPick one:\n- **Fast**: now\n- **Slow**: later", "Some thoughts."],
  ["Ready.\nOption A: x\n\nOption B: y", "Ready."],
  ["Only 1. one point", "Only 1. one point"],
])("leaves the options of %j to the dialog", (written, shown) => {
  const question = ask({ questions: [{ question: "Which?", options }] });
  expect(cleanOptionLists([text(written), question])).toEqual([text(shown), question]);
  const open = [text(written), ask({ questions: [{ question: "Which?" }] })];
  expect(cleanOptionLists(open)).toEqual(open);
});
