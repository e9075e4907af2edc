// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from "vitest";
import type { FileTreeNode } from "../../../../contract";
import { useFileBrowserStore } from "../../../files";
import { readSelectedFiles } from "./readSelectedFiles";
import { ThoughtSegments } from "./thoughtSegments";

/**
 * Leaving out the children makes a file. Passing them, even as an empty array, makes a directory.
 */
const node = (path: string, children?: FileTreeNode[]): FileTreeNode => ({
  name: path.split("/").at(-1) ?? "",
  path,
  is_directory: children !== undefined,
  children: children ?? [],
});

describe("the files that an answer names", () => {
  // The tree matters for bare lines only, since paths in list form are taken without looking them
  // up. That is why src/new.ts may be missing here and is still expected in the first case.
  beforeEach(() =>
    useFileBrowserStore.setState({
      directoryTree: [
        node("/p/Makefile"),
        node("/p/src", [node("/p/src/main.py"), node("/p/src/my file.py")]),
      ],
    }),
  );

  // In the second case the loop reads upwards and ends at the sentence "These it takes.". It skips
  // "# other", and the lookup then drops the directory src and the unknown src/gone.py. In the
  // last case the closing sentence ends the loop before Makefile is reached.
  it.each([
    [
      "a list",
      "I need:\n- src/new.ts\n* `a b/c.ts`\n1. /p/x.md",
      ["/p/src/new.ts", "/p/x.md", "/p/a b/c.ts"],
    ],
    [
      "bare lines at the end, which must name files of the project",
      "These it takes.\nsrc\nsrc/main.py\n# other\n`src/my file.py`\nMakefile\nsrc/gone.py",
      ["/p/src/main.py", "/p/src/my file.py", "/p/Makefile"],
    ],
    ["one line alone", "src/main.py", []],
    ["nothing", "Makefile\nNo file is needed here.", []],
  ])("are read from %s", (_, answer, files) => {
    expect(readSelectedFiles(answer, "/p")).toEqual(files);
  });
});

describe("thoughts", () => {
  const split = (...pieces: string[]) => {
    const thoughts = new ThoughtSegments();
    for (const piece of pieces) thoughts.add(piece);
    return thoughts.all;
  };

  it("are cut at headings, however they come in", () => {
    const text = "**Plan**\nFirst this.\n**Check**\nThen that.";
    const parts = [
      { header: "Plan", body: "\nFirst this.\n" },
      { header: "Check", body: "\nThen that." },
    ];
    expect(split(text)).toEqual(parts);
    // Spreading the string passes one character at a time, so each heading arrives in fragments.
    expect(split(...text)).toEqual(parts);
  });

  it("are cut at the end of a sentence when they grow long", () => {
    // A sentence has 19 * 5 + 4 = 99 characters. Position 600 lies in the seventh one, whose full
    // stop ends at 693, so seven sentences form the first part.
    const sentence = `${"word ".repeat(19)}end.`;
    expect(split(sentence.repeat(8)).map(({ body }) => body.length)).toEqual([
      sentence.length * 7,
      sentence.length,
    ]);
  });

  it("show no file names", () => {
    const text = "The parser matters.\n- src/parser.ts\nsrc/lexer\nSummary\nSummary of it\nIs it a.ts?";
    expect(split(text)).toEqual([{ body: "The parser matters.\nSummary of it\nIs it a.ts?" }]);
  });
});
