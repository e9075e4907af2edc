/*
 * Checks rankByWords on a small list with English and Japanese descriptions: which item comes
 * first, and that a query without shared words finds nothing.
 */
import { expect, it } from "vitest";
import { rankByWords } from "./rankByWords";

/**
 * The order matters, since the last test takes the xlsx entry by its index 1.
 */
const SKILLS = Object.entries({
  "finishing-a-development-branch":
    "Use when the implementation is complete, all tests pass, and you need to decide how to integrate the work",
  xlsx: "Use this skill any time a spreadsheet file is the primary input, to fix a formula or to clean a table",
  "systematic-debugging":
    "Use when you meet a bug, a failing test or unexpected behaviour, before proposing a fix",
  "webapp-testing": "A toolkit for automating and testing local web applications in a browser",
  "canvas-design": "Create beautiful visual art in a document that can be printed",
  "ja-report": "売上データを集計して月次報告書を作成します",
  "ja-mail": "取引先へのメールの下書きを書きます",
  search_issues: "Search for issues in a repository",
}).map(([name, description]) => ({ name, description }));

it.each([
  ["automate a browser", "webapp-testing"],
  ["fix a bug", "systematic-debugging"],
  ["デバッグ", undefined],
  ["月次報告書を作成", "ja-report"],
  ["メール", "ja-mail"],
  ["find the issue", "search_issues"],
  ["what can you do for me", undefined],
])("finds for %j %s first", (query, name) => {
  expect(rankByWords(SKILLS, query)[0]?.name).toBe(name);
});

// A word that every item has must still count: here its weight is log(1 + 0.5 / 1.5), about 0.29,
// so the score stays above zero.
it("finds the only item there is", () => expect(rankByWords([SKILLS[1]], "spreadsheets")).toHaveLength(1));
