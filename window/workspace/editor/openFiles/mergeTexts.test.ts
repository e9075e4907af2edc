/*
 * Checks how a user's text and a change by others become one text. Each case starts from a common
 * `from`, which others have turned into `to` and the user into `own`. Without a winner, the merge
 * has to give the joined text, or null where the user must be asked. A named winner settles the
 * disputed parts, so the result is a text. The path tells prose from code, so like edits can end
 * differently under another file name. The cases share nothing but two pure text builders, so
 * their order doesn't matter.
 */
import { describe, expect, it } from "vitest";
import { disputedText, merge } from "./mergeTexts";

// Others delete `a = []` and replace `add()`, right where the user writes `add(1)`. A mix of both
// could be broken code, so the user's block stays whole, even with the line that others deleted.
// `END` lies behind three blank lines, which is far enough for it to be taken from others.
it("keeps the user's whole function if others have changed it right beside the user's lines", () => {
  const from = "def f():\n  a = []\n  with x:\n    add()\n\n\n\nend\n";
  const to = "def f():\n  with x:\n    b = 1\n\n\n\nEND\n";
  const own = "def f():\n  a = []\n  with x:\n    add(1)\n\n\n\nend\n";
  expect(merge(own, { from, to })).toBeNull();
  expect(merge(own, { from, to }, "a.js", "user")).toBe(
    "def f():\n  a = []\n  with x:\n    add(1)\n\n\n\nEND\n",
  );
});

/**
 * `room` may hold separators and so add columns: "1;no;no" gives `Mon;Zorn;1;no;no;yes`. The last
 * row has no line break behind it.
 */
const rows = (names: string, room: number | string) =>
  ["Day;Name;Room;Paid", ...names.split(" ").map((name) => `Mon;${name};${room};yes`)].join("\n");
/**
 * The number comes from the place in the list, so passing the same texts in another order also
 * renumbers their headings, as a real move does.
 */
const chapters = (...texts: string[]) =>
  texts.map((text, index) => `## ${index + 1}. Part\n\n${text}\n`).join("\n");

it.each([
  [
    "changed a column",
    "a.csv",
    rows("Ada Ben Cem", 1),
    rows("Ada Ben Cem", 7),
    "Ben;1",
    "Ben Ali;1",
    "Ben;7",
  ],
  [
    "sorted a table too",
    "a.csv",
    rows("Cem Ben Ada", 1),
    rows("Ada Ben Cem", 7),
    "Cem;1",
    "Cem Ali;1",
    "Cem;7",
  ],
])(
  "puts the user's words where they belong if they prefer theirs, though others have %s",
  (_, path, from, to, old, mine, theirs) => {
    const own = from.replace(old, mine);
    expect(merge(own, { from, to }, path)).toBeNull();
    // Name and room are neighbours, so the user's words bring their old room along: the row
    // becomes `Mon;Ben Ali;1;yes`, while the rows that the user hasn't touched get room 7.
    expect(merge(own, { from, to }, path, "user")).toBe(to.replace(theirs, mine));
    expect(merge(own, { from, to }, path, "others")).toBe(to);
  },
);

// One sentence is added within the paragraph, one splits the paragraph in two, and one is
// reworded. No winner is named below, so each has to merge without a question.
it.each(["It froze. I sang.", "It froze.\n\nI sang.", "It froze hard."])(
  "takes what the user has written along when others move its chapter: %j",
  (mine) => {
    const [swam, read, slept] = ["It was hot. We swam.", "It rained. We read.", "It froze. We slept."];
    const change = { from: chapters(swam, read, slept), to: chapters(slept, swam, read) };
    const own = change.from.replace("It froze.", mine);
    // The user wrote in chapter 3, which others have made chapter 1. The words must turn up there,
    // under the new number.
    expect(merge(own, change, "a.md")).toBe(change.to.replace("It froze.", mine));
  },
);

it("asks where a paragraph belongs that others have moved into a chapter, if the user has moved that", () => {
  const text = (...chapters: string[]) => chapters.map((chapter) => `# ${chapter}\n`).join("\n");
  const from = text("A\n\nIt rained.\n\nWe read.", "B\n\nIt was hot.", "C\n\nIt froze.\n\nWe slept.");
  // "We read." leaves chapter A and lands between the two paragraphs of C, while the user has put
  // C above A. Both have moved something that concerns C, so the result must be null and not a
  // guess.
  const to = text("A\n\nIt rained.", "B\n\nIt was hot.", "C\n\nIt froze.\n\nWe read.\n\nWe slept.");
  const own = text("C\n\nIt froze.\n\nWe slept.", "A\n\nIt rained.\n\nWe read.", "B\n\nIt was hot.");
  expect(merge(own, { from, to }, "a.md")).toBeNull();
});

it.each([
  [
    "a new section below the last paragraph of the one above",
    "# A\n\na\n",
    "# A\n\na\n\nb\n",
    "# A\n\na\n\n# B\n\nmine\n",
    "# A\n\na\n\nb\n\n# B\n\nmine\n",
  ],
  [
    "a new item below the one that was above it",
    "- a\n- b\n- c\n\nd\n",
    "- c\n- b\n- a\n\nd\n",
    "- a\n- mine\n- b\n- c\n\nd\n",
    "- c\n- b\n- a\n- mine\n\nd\n",
  ],
])("puts %s", (_, from, to, own, merged) => {
  // A place is given by what stands above it, not by a count of lines. `mine` was second in the
  // list, but follows `a` to the end. The user's section B stays below `b`, which others added to
  // section A.
  expect(merge(own, { from, to }, "a.md")).toBe(merged);
});

/** A user and an agent work on a letter with the sections A to D. */
describe("others have moved two sections, and shortened three", () => {
  const long = (title: string) =>
    `${title}\n\nOf ${title}, all is said here. Of ${title}, more is said.\n\n${title} ends at noon. Then ${title} is over.\n`;
  // Shortening drops the very sentence behind which the user writes below, so the merge can't find
  // its place by that sentence alone.
  const short = (title: string) => `${title}\n\nOf ${title}, all is said.\n\n${title} ends.\n`;
  const text = (sections: string[], isNumbered: boolean) =>
    sections.map((section, index) => (isNumbered ? `${index + 1}. ` : "") + section).join("\n");

  it.each([true, false])("with numbers: %j", (isNumbered) => {
    const titles = ["Arrival", "Beds", "Cost", "Dinner", "Events"];
    const sections = [short("Dinner"), long("Arrival"), short("Cost"), long("Events"), short("Beds")];
    const change = { from: text(titles.map(long), isNumbered), to: text(sections, isNumbered) };
    // These are the titles in the order of `sections`, so `place` is right for both. The two lists
    // must be changed together.
    for (const [place, title] of ["Dinner", "Arrival", "Cost", "Events", "Beds"].entries()) {
      // `with` returns a copy, so one round doesn't change the sections for the next.
      const write = (section: string) => text(sections.with(place, section), isNumbered);
      const end = `Then ${title} is over.`;
      for (const added of [" Mine.", "\n\nMine."]) {
        const own = change.from.replace(end, end + added);
        expect(merge(own, change, "a.txt")).toBe(write(sections[place].replace(/\n$/, `${added}\n`)));
      }
      const own = change.from.replace(end, `Then ${title} is all over.`);
      // Replaces the last line of the section. In a shortened one, "Dinner ends." becomes "Dinner
      // ends at noon. Then Dinner is all over.", so the sentence beside the reworded one comes
      // back too.
      const mine = sections[place].replace(/.*\n$/, `${title} ends at noon. Then ${title} is all over.\n`);
      expect(merge(own, change, "a.txt", "user")).toBe(write(mine));
      // In a long section, others have left the sentence alone. Nothing is disputed there, and the
      // user's words would stay even if others win.
      if (sections[place] === short(title)) expect(merge(own, change, "a.txt", "others")).toBe(change.to);
    }
  });
});

it.each(["It is hot. Mine.", "It is very hot."])(
  "takes the user's words along if others first copy their section and then delete the old one: %s",
  (mine) => {
    const [food, music] = ["## Food\n\nThe choir sells soup. It is hot.\n", "## Music\n\nThe band plays.\n"];
    // `from` is the state after the copying, so it has the section twice. The user writes in the
    // lower one, which is then deleted, and the words must move to the upper one.
    const change = { from: `${food}\n${music}\n${food}`, to: `${food}\n${music}` };
    const own = `${food}\n${music}\n${food.replace("It is hot.", mine)}`;
    expect(merge(own, change, "a.md")).toBe(change.to.replace("It is hot.", mine));
  },
);

it("takes no row for another one that is much like it", () => {
  const [from, to] = [rows("Zorn Vogt Abel Engel", "1;no;no"), rows("Abel Engel Vogt Zorn", "7;no;no")];
  const own = from.replace("Vogt", "Vogt II").replace("Engel", "Engel II");
  const merged = merge(own, { from, to }, "a.csv", "user");
  // Counts how often each name occurs. "Vogt II" still counts once for Vogt, so a lost row would
  // give 0 and a doubled one 2, whichever side's words stand in it.
  const counts = ["Abel", "Engel", "Vogt", "Zorn"].map((name) => merged.split(name).length - 1);
  expect(counts).toEqual([1, 1, 1, 1]);
});

it("leaves the user's text as it was if others have put a wholly different one in its place", () => {
  const [from, to] = ["# Dogs\n\nThey bark.\n\nThey run.\n", "# Trees\n\nAll is green.\n\nLeaves fall.\n"];
  const own = from.replace("bark", "bark a lot");
  // No sentence of `from` is left in `to`, so every change by others counts as near the user's,
  // and none is taken.
  expect(merge(own, { from, to }, "a.md", "user")).toBe(own);
});

it("shows only the sentences that the user has to choose between", () => {
  const text = (title: string, sentence: string) =>
    `# ${title}\n\nLong ago.\n\nThey came. ${sentence} They left.\n\nThe end.\n`;
  const own = text("Roads", "All travellers had seen it.");
  const change = { from: text("Roads", "The travellers saw it."), to: text("Old roads", "They saw it.") };
  expect(disputedText(own, change, "a.md")).toEqual({
    line: 5,
    before: "All travellers had seen it.",
    after: "They saw it.",
  });
});

it("loses and doubles no line if others have sorted the lines among which the user has written", () => {
  const rows = (...names: string[]) => names.map((name) => `${name};yes\n`).join("");
  const from = rows("Vogt", "Haas", "Brandt", "Engel", "Abel", "Zorn", "Berger", "Groß");
  const to = rows("Abel", "Berger", "Brandt", "Engel", "Groß", "Haas", "Vogt", "Zorn");
  const own = from.replace("Engel;yes", "Engel;yes, new address");
  expect(merge(own, { from, to })).toBeNull();
  // Unlike the sorted table above, this is code. The user's lines stay in their old order as a
  // whole, since mixing both orders could drop a name or list it twice.
  expect(merge(own, { from, to }, "a.js", "user")).toBe(own);
  expect(merge(own, { from, to }, "a.js", "others")).toBe(to);
});

it.each([
  [
    "on the blank line behind a section",
    "a\n\n\nc\n",
    "a\n\n\nb\n\n\nc\n",
    "a\nmine\n\nc\n",
    "a\nmine\n\nb\n\n\nc\n",
  ],
  ["right above a line", "a\n\n\nc\n", "a\n\n\nb\n\n\nc\n", "a\n\n\nmine\nc\n", "a\n\n\nb\n\n\nmine\nc\n"],
  [
    "below a function to which others have added a line",
    "f {\n  a\n}\n",
    "f {\n  a\n  b\n}\n\ng {\n  c\n}\n",
    "f {\n  a\n}\n\nmine {\n  d\n}\n",
    "f {\n  a\n  b\n}\n\ng {\n  c\n}\n\nmine {\n  d\n}\n",
  ],
  [
    "below a function of which others have changed the end",
    "f {\n  a\n}\n",
    "f {\n  a\n  b\n}\n",
    "import d\nf {\n  a\n}\n\nmine {\n  c\n}\n",
    "import d\nf {\n  a\n  b\n}\n\nmine {\n  c\n}\n",
  ],
  [
    "a comment above a function",
    "f {\n}\n\ng {\n}\n",
    "f {\n}\n\nnew {\n}\n\ng {\n}\n",
    "f {\n}\n\n/** Mine. */\ng {\n}\n",
    "f {\n}\n\nnew {\n}\n\n/** Mine. */\ng {\n}\n",
  ],
  [
    "in a line that a formatter changes after a save",
    "a=1\n\n\n\nb=[1,2]\n",
    "a = 1;\n\n\n\nb = [1, 2];\n",
    "a=1\n\n\n\nb=[1,2].map(String)\nc\n",
    "a = 1;\n\n\n\nb=[1,2].map(String)\nc\n",
  ],
  [
    "a line below one of which others have made several",
    "a {}\nb {}\n",
    "a {}\nb {\n  c\n}\n",
    "a {}\nb {}\nmine {}\n",
    "a {}\nb {\n  c\n}\nmine {}\n",
  ],
  ["only an empty line so far", "a\n", "a\n\nb\n", "a\n\n", "a\n\n\nb\n"],
  ["what others have then saved with more", "a\n", "a\nmine\nb\n", "a\nmine\n", "a\nmine\nb\n"],
])("leaves the user's words where they were written: %s", (_, from, to, own, merged) => {
  // No winner is named, so none of these may end in a question. In the formatter's case, both have
  // changed `b=[1,2]`, but others only in spaces and signs, so the user's line stays unformatted
  // and `a = 1;` is taken. A line that both have added, as `mine` in the last case, appears once.
  expect(merge(own, { from, to })).toBe(merged);
});

it.each([
  [
    "indentation and a comment",
    "for a in b:\n    c(a)\n    return d\ne",
    "for a in b:\n    c(a)\nreturn d\ne",
    "for a in b:\n    c(a)\n    return d  # mine\n\nmine\ne",
    "for a in b:\n    c(a)\nreturn d  # mine\n\nmine\ne",
  ],
  [
    "indentation and the first word",
    "  a = 1\n  b = 2\n  c",
    "a = 1\nb = 2\nc",
    "  a = 1\n  B = 2\n  c",
    "a = 1\nB = 2\nc",
  ],
  [
    "a sign and a comment",
    "a()\nb()\nc()",
    "a();\nb();\nc();",
    "a()\nb() // mine\nc()",
    "a();\nb(); // mine\nc();",
  ],
  ["the first and the last word", "a = b + c", "a = b + C", "A = b + c", "A = b + C"],
  ["neighbouring words", "a = b + c", "a = B + c", "a = b + C", null],
  ["indentation, where the user has also added a line", "  a(1)\nb", "a(1)\nb", "  a(2)\n  a(1, 2)\nb", null],
  ["two comments", "a", "a // b", "a // mine", null],
  ["twice the same indentation", "a\nb", "if c\n  a\nb", "  a // mine\nb", null],
  ["the indentation of an empty line", "a\n\nb", "a\nc\nb", "a\n  \nb", null],
  ["the same word", "a = 10", "a = 20", "a = 105", null],
  ["the end, where others have also added a line", "a(1)", "a(2)\nb", "a(1) // mine", null],
  ["the end, where a formatter adds a sign", "a\nb\nc", "a;\nb;\nc;", "a\nb.mine\nc", "a;\nb.mine\nc;"],
])("makes both changes of a line unless they touch: %s", (_, from, to, own, merged) => {
  // Changes in one line are joined only if something unchanged keeps them apart, as `= b +` does
  // between `A` and `C`. With `B` and `C`, just a sign is left between, so the result is null.
  // Numbers aren't mixed either: 20 and 105 must not become 205.
  expect(merge(own, { from, to })).toBe(merged);
});

it.each([
  ["an object", '{\n  "a": 1%\n}\n', ',\n  "b": 2', ',\n  "c": 3'],
  ["a list", "x = [\n  a%\n]\n", ",\n  b", ",\n  c,\n  d"],
  ["a chain", "x\n  .a()%;\n", "\n  .b()", "\n  .c()"],
])("asks whose entry stays if both have added one at the end of %s", (_, text, users, agents) => {
  // `%` marks where an entry is added. An empty one gives the common text.
  const [from, own, to] = ["", users, agents].map((added) => text.replace("%", added));
  expect(merge(own, { from, to })).toBeNull();
  expect(merge(own, { from, to }, "a.js", "user")).toBe(own);
  expect(merge(own, { from, to }, "a.js", "others")).toBe(to);
});

it("asks if one side has deleted the lines among which the other has written", () => {
  const own = "# 1. a\nmine\nb\n# 2. c\n";
  const change = { from: "# 1. a\nb\n# 2. c\n", to: "# 1. c\n" };
  expect(merge(own, change)).toBeNull();
  // The user's whole text stays, even the heading `# 2. c`. The new number 1 would be wrong while
  // the first chapter is still there.
  expect(merge(own, change, "a.js", "user")).toBe(own);
});

it("asks if others have added a line below one that the user has changed, with a function behind it", () => {
  const own = "f {\n  A\n}\n\nmine {\n  c\n}\n";
  // The user has changed `a` itself here, and `b` would go right below it. In the similar case
  // above, that line was untouched, so it merged.
  expect(merge(own, { from: "f {\n  a\n}\n", to: "f {\n  a\n  b\n}\n" })).toBeNull();
});

it.each([
  ["A b. C.\n\nD.", "A B. C.\n\nD.", "A b. C. Mine.\n\nD.", "A B. C. Mine.\n\nD."],
  ["A.\n\nD.", "A. B.\n\nD.", "A. Mine.\n\nD.", "A. Mine. B.\n\nD."],
  ["A.\n\nD.", "A.\n\nB.\n\nD.", "A. Mine.\n\nD.", "A. Mine.\n\nB.\n\nD."],
  ["A.\n\nB.\n\nD.", "A.\n\nD.", "A.\n\nB. Mine.\n\nD.", null],
  ["A. B.\n\nD.", "A.\n\nC.\n\nD.", "A. B. Mine.\n\nD.", null],
])("merges sentences, and moves none to another paragraph: %j, %j, %j", (from, to, own, merged) => {
  // If both add a sentence at the same spot, the user's comes first: "A. Mine. B." Where others
  // have removed the sentence above the user's, the result is null, since "Mine." would otherwise
  // end up in the paragraph of "A."
  expect(merge(own, { from, to })).toBe(merged);
});

it("lets the chosen side win only in the lines that both have changed", () => {
  const [from, to] = ["1\n2\n3\n4\n5\n", "one\n2\n3\n4\nfive\n"];
  const own = "eins\n2\ndrei\n4\n5\n";
  expect(merge(own, { from, to })).toBeNull();
  expect(merge(own, { from, to }, "a.js", "others")).toBe("one\n2\ndrei\n4\nfive\n");
  const merged = "eins\n2\ndrei\n4\nfive\n";
  expect(merge(own, { from, to }, "a.js", "user")).toBe(merged);
  // Takes the user's own changes back out of the merged text, by passing them in reverse. `eins`
  // and `drei` become 1 and 3 again, but `five` came from others and stays.
  expect(merge(merged, { from: own, to: from }, "a.js", "others")).toBe("1\n2\n3\n4\nfive\n");
});

it("ends the text as the file does, unless the user's new last line is still the last", () => {
  const [from, to] = ["a {}\n\nb { red }\n", "a {}\n\nb { green }\n"];
  // `c {}` touches the disputed line, so it goes with the user's `b { blue }`. The line break at
  // the end is that of the file.
  expect(merge("A {}\n\nb { blue }\nc {}", { from, to }, "a.css", "others")).toBe(to.replace("a", "A"));
  expect(merge(`${from}c {}`, { from, to })).toBe(`${to}c {}`);
  // The user's `c {}` had no line break. Now `d {}` follows, so it must get one, or both would run
  // together in one line.
  expect(merge(`${from}c {}`, { from, to: `${from}d {}\n` })).toBe(`${from}c {}\nd {}\n`);
});
