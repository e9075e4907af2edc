/*
 * Checks the way from typed text to commands and skills. A command is found at the cursor and
 * ranked while it is typed, then recognized by name, split into arguments and expanded. Skills
 * named inside a message are located, cut out and given their share of the text. The cases work on
 * plain strings and share no state.
 */
import { describe, expect, it } from "vitest";
import { damerauLevenshteinDistance, filterCommands } from "./commandRanking";
import {
  expandCommand,
  findInvokedSlashCommand,
  formatExpandedCommand,
  parseSlashInput,
  withoutInstructions,
} from "./expandCommand";
import { getPartialCommandAtCursor } from "./partialCommand";
import {
  argumentsOf,
  buildSkillPlaceholderText,
  findInlineSkillMentions,
  stripInlineSkillMentions,
} from "./skillMentions";

// Only the text before the cursor becomes the partial, but the character after the slash is read
// from the whole text. So "/ x" at 1 gives null, while a lone "/" counts.
it.each([
  ["ask /rev", 8, { partial: "/rev", startIndex: 4 }],
  ["ask /review", 8, { partial: "/rev", startIndex: 4 }],
  ["/", 1, { partial: "/", startIndex: 0 }],
  ["/server/pro", 11, { partial: "/server/pro", startIndex: 0 }],
  ["see /server/pro", 15, null],
  ["a/rev", 5, null],
  ["/1ab", 4, null],
  ["/ x", 1, null],
  ["path/to", 7, null],
  ["/a b", 4, null],
  ["/a", 0, null],
  ["/a", 3, null],
])("finds the command being typed in %j at %i", (text, cursor, found) => {
  expect(getPartialCommandAtCursor(text, cursor)).toEqual(found);
});

it.each([
  ["/rev", "review", 70],
  ["view", "review", 40],
  ["rv", "review", 13],
  ["cr", "code-review", 22],
  ["pln", "plan", 16],
  ["plna", "plan", 28],
  ["reveiw", "team:review", 28],
  ["xyz", "review", undefined],
  ["/", "review", 1],
])("ranks %s against %s", (query, name, score) => {
  expect(filterCommands(query, [{ name }])[0]?.score).toBe(score);
});

// Swapping to "ac" and then inserting "b" between the swapped letters would cost 2, but it edits
// the same part again.
it("edits no part of a text twice", () => expect(damerauLevenshteinDistance("ca", "abc")).toBe(3));

describe("expansion", () => {
  // With eleven arguments, "$10" must give the tenth, "j", not the first one followed by 0.
  // Inserted arguments aren't expanded again, even if they contain "$2".
  it.each([
    ["$1-$2 ($ARGUMENTS)", ["a", "b", "c"], "a-b (a b c)"],
    ["$1-$2 ($ARGUMENTS)", [], "- ()"],
    ["$10", "a b c d e f g h i j k".split(" "), "j"],
    ["[$1]", ["$&$2$ARGUMENTS"], "[$&$2$ARGUMENTS]"],
  ])("fills %s with %j", (template, args, text) => expect(expandCommand(template, args)).toBe(text));

  it("knows a command by its whole name, which may hold blanks", () => {
    // The longest name wins, but only if white space or the end follows it. "/My Desktop"
    // therefore falls back to "my", with "Desktop" as its argument.
    const named = (text: string) =>
      findInvokedSlashCommand(text, [{ name: "My Desk" }, { name: "My Desk/greet" }, { name: "my" }])?.name;
    expect(["/my desk/greet Ada", "/My Desk x", "/My Desktop", "/mydesk"].map(named)).toEqual([
      "My Desk/greet",
      "My Desk",
      "my",
      undefined,
    ]);
    // Without the known name, the command would be "my" and "desk/greet" an argument.
    expect(parseSlashInput("/my desk/greet Ada", { name: "My Desk/greet" })?.args).toEqual(["Ada"]);
  });

  it("tells what was typed from what a command adds", () => {
    // The typed text has its own "---" line, so a separator alone must not count as the start of
    // the instructions.
    const typed = "/fix this crash:\n\nTypeError\n\n---\nat main";
    expect(withoutInstructions(formatExpandedCommand(typed, "fix", "Do it."))).toBe(typed);
    expect(withoutInstructions(typed)).toBe(typed);
  });
  it("splits at any white space", () => {
    expect(parseSlashInput("/ Review  x")).toEqual({ commandName: "Review", args: ["x"] });
    expect(parseSlashInput("/")).toEqual({ commandName: "", args: [] });
    expect(parseSlashInput("x")).toBeNull();
  });
});

// "and" is dropped only where it leads to the next skill, so "8 and 9" stays whole. In "/fix 12
// and /lint", the second skill has no text of its own and gets what remains of the message, "12".
it.each([
  ["/fix 12 on main", "fix", "12 on main"],
  ["/fix 12 /lint it", "fix", "12"],
  ["/fix 12 /lint it", "lint", "it"],
  ["/fix 7, and /lint 8 and 9", "fix", "7"],
  ["/fix 7, and /lint 8 and 9", "lint", "8 and 9"],
  ["/fix 12 and /lint", "lint", "12"],
  ["look at 12 with /fix now", "fix", "look at 12 with now"],
])("gives of %j to the skill %s %j", (text, name, args) => {
  const mentions = findInlineSkillMentions(text, new Set(["fix", "lint"]));
  expect(argumentsOf(name, text, mentions)).toBe(args);
});

it("finds, cuts out and describes skills inside a message", () => {
  const mentions = findInlineSkillMentions("use /lint and /fmt", new Set(["lint"]));
  expect(mentions).toEqual([{ name: "lint", start: 4, end: 9 }]);
  expect(stripInlineSkillMentions("use /lint and /fmt", mentions)).toBe("use and /fmt");
  const paths = "see /lint/report, /lint.md, /lint-staged/x and /lint.";
  // Only the last mention counts, six characters before the end: a full stop that ends the
  // sentence doesn't make it a path.
  expect(findInlineSkillMentions(paths, new Set(["lint"]))).toMatchObject([{ start: paths.length - 6 }]);
  // Indentation and the double space must survive, since only blanks beside a removed name may go.
  const code = "/lint this:\n\ndef f(x):\n    if x:\n        return  1 # /lint \n";
  const named = findInlineSkillMentions(code, new Set(["lint"]));
  expect(stripInlineSkillMentions(code, named)).toBe("this:\n\ndef f(x):\n    if x:\n        return  1 #");
  expect([[], ["a"], ["a", "b"], ["a", "b", "c"]].map(buildSkillPlaceholderText)).toEqual([
    "",
    "Apply the a skill.",
    "Apply the a and b skills.",
    "Apply the a, b, and c skills.",
  ]);
});
