// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { parseSearchReplaceBlocks } from "./parsePairs";
import { RelativeIndenter } from "./RelativeIndenter";
import { SearchReplaceEngine } from "./SearchReplaceEngine";

// Each test gets a new bridge on `window`, with a fake transport beneath it.
beforeEach(() => {
  const facts = { isDictationWindow: false, isExecutorWindow: false };
  Object.assign(window, createBridge(createFakeTransport(), facts));
});

/**
 * An empty search or replacement leaves an empty line between the markers, which the parser reads
 * as an empty string.
 */
const pair = (search: string, replace: string) =>
  `<<<<<<< SEARCH\n${search}\n=======\n${replace}\n>>>>>>> REPLACE\n`;
const apply = (originalText: string, searchReplace: string) =>
  SearchReplaceEngine.applySearchReplace({ originalText, filepath: "a.ts", searchReplace });

// Each row holds a name, the file, the block and the expected text. `$&` stands for the match in
// String.replace, so the first row also proves that replacements go in literally. In the row with
// mixed line ends, one of four endings is CRLF, so the added line gets LF while the old lines keep
// theirs.
test.each([
  ["every place of a text", "a\nb\na\n", pair("a", "$&"), "$&\nb\n$&\n"],
  ["CRLF in the new lines too", "a\r\nb\r\n", pair("a", "x\ny"), "x\r\ny\r\nb\r\n"],
  ["pairs one after the other", "a\n", pair("a", "b") + pair("b", "c"), "c\n"],
  ["a whole new file", "old\n", "<<<<<<< SEARCH\n=======\nnew\ntext\n>>>>>>> REPLACE", "new\ntext"],
  ["nothing for empty searches among several", "a\n", pair("", "x") + pair("", "y"), "a\n"],
  ["an escaped pair", "if (a < b) {}\n", pair("a &lt; b", "a &amp;&amp; b"), "if (a && b) {}\n"],
  [
    "references that are the code itself",
    "<b>&lt;a&gt;</b>\n",
    pair("&lt;a&gt;", "&lt;p&gt;"),
    "<b>&lt;p&gt;</b>\n",
  ],
  [
    "names that only look like references",
    "f();\n",
    pair("f();", "f(&region, &copy);"),
    "f(&region, &copy);\n",
  ],
  ["a new file with references", "", pair("", "  <li>&lt;b&gt; &amp;c</li>"), "  <li>&lt;b&gt; &amp;c</li>"],
  ["only the indentation", "if x:\n    f()\n    g()\n", pair("    g()", "g()"), "if x:\n    f()\ng()\n"],
  ["lines by nothing", "a\nb\nc\n", pair("b", ""), "a\nc\n"],
  ["a line among mixed line ends", "a\r\nb\nc\nd\n", pair("c", "x\ny"), "a\r\nb\nx\ny\nd\n"],
  [
    "a search that holds a longer row of equals signs",
    "Title\n=====\nx\n",
    pair("x", "========\ny"),
    "Title\n=====\n========\ny\n",
  ],
  [
    "lines that stand deeper in the search, at the file's own depth",
    "def f():\n  if x:\n    a()\n    b()\n",
    pair("if x:\n          a()\n          b()", "if x:\n          a()\n          c()"),
    "def f():\n  if x:\n    a()\n    c()\n",
  ],
])("replaces %s", async (_what, file, block, result) => {
  // A guess would add `isGuess: true` and fail this comparison, so every row also has to be placed
  // without guessing.
  expect(await apply(file, block)).toEqual({ result, errors: [] });
});

/**
 * The double quotes around "w" matter: the next test searches with single quotes.
 */
const PYTHON = `import os

def save(path, text):
    with open(path, "w") as f:
        f.write(text)

class Store:
    def __init__(self, root):
        self.root = root
        self.items = {}
`;

test("a search with small slips finds its lines, and the file keeps its own spelling", async () => {
  // Two slips at once: other quotes, and a first line without its indentation. The quotes defeat
  // the exact strategy under every preparation, so a tolerant one has to place the pair.
  const search = "with open(path, 'w') as f:\n        f.write(text)";
  const { result, isGuess } = await apply(
    PYTHON,
    pair(search, search.replace("f.write(text)", "f.write(text.strip())")),
  );
  // Only the call may differ; the file's double quotes and indentation have to survive.
  expect(result).toBe(PYTHON.replace("f.write(text)", "f.write(text.strip())"));
  // Even without white space, the search text isn't in the file because of the quotes.
  expect(isGuess).toBe(true);
});

// The third row resembles the methods of the class but names one that isn't there, so tolerance
// must not go that far. In the last row search and replacement are equal, which still has to be
// reported as not found.
test.each([
  ["a word", "zzz", "yyy"],
  ["code of another file", "while True:\n    print(1)\n    break", "while False:\n    print(2)"],
  [
    "something like it",
    "def remove(self, key):\n    del self.items[key]",
    "def remove(self, key):\n    pass",
  ],
  ["a text that stays as it is", "nothing like this", "nothing like this"],
])(
  "%s that isn't in the file is never placed, and nothing after it is tried",
  async (_what, search, replace) => {
    // The second pair would match the first line of the file, yet the result is null and holds one
    // error. The searches have no outer white space, so trimming leaves them equal to
    // `searchString`.
    expect(await apply(PYTHON, pair(search, replace) + pair("import os", "import sys"))).toEqual({
      result: null,
      errors: [{ errorType: "NO_MATCH", searchString: search }],
    });
  },
);

test("a text without a whole pair says so", async () => {
  // The closing marker is absent, so the strict parser finds no pair at all.
  const { result, errors } = await apply("a", "<<<<<<< SEARCH\na\n=======\nb");
  expect([result, errors[0].errorType]).toEqual([null, expect.stringContaining("did not contain any valid")]);
});

test("indentation that is written relatively comes back, also in a file with arrows", () => {
  // The arrow makes the indenter choose another marker, one of two UTF-16 units. The last line
  // goes from 8 spaces to 2, so its step is six markers, 12 units long, and has to be read as 6.
  const text = "a ←\n    b\n\n        c\n  d";
  const indenter = new RelativeIndenter([text]);
  expect(indenter.marker).toBe("\u{10ffff}");
  expect(indenter.makeAbsolute(indenter.makeRelative(text))).toBe(text);
  // Here the arrow is free and becomes the marker. The first step asks for one character less than
  // no indentation.
  expect(() => new RelativeIndenter(["x"]).makeAbsolute("←\nx\n")).toThrow("shorter than outdent");
});

test("the lenient reader takes other markers, and a last pair without its end", () => {
  // The first pair has no end marker and is closed by the next start. The second is blank on both
  // sides and is dropped. The last one ends with the text and is kept.
  expect(
    parseSearchReplaceBlocks(
      ">>> search\n  a\n======\n  b\n<<<<<<< SEARCH\n \n=======\n\n>>> REPLACE\n<<< SEARCH\nc\n=====\nd",
    ),
  ).toEqual([
    { search: "  a", replace: "  b" },
    { search: "c", replace: "d" },
  ]);
});
