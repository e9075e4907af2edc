/*
 * Runs one config against four paths, to check the order of sections, patterns with and without a
 * slash, and letter case.
 */
import { expect, it } from "vitest";
import { readEditorConfig } from "./indentation";

it("reads what an .editorconfig says about a file; the last section that fits counts", async () => {
  // `a.js` gets 4 from `[*]`, then 2 from the later section. The Makefile changes only the style,
  // so it keeps the 4.
  const config = `root = true
# indent_size = 9
[*]
indent_style = space
indent_size = 4
[*.{js,ts}]
indent_size = 2
[/lib/**.py]
Indent_Size = 8
[Makefile]
indent_style = TAB
`;
  for (const [file, settings] of [
    ["src/deep/a.js", { indent_style: "space", indent_size: "2" }],
    ["lib/a.py", { indent_style: "space", indent_size: "8" }],
    ["a.py", { indent_style: "space", indent_size: "4" }],
    ["src/Makefile", { indent_style: "tab", indent_size: "4" }],
  ] as const)
    expect(await readEditorConfig(config, file), file).toEqual({ isRoot: true, settings });
});
