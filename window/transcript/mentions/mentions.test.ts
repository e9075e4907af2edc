/*
 * These tests send mentions through a full circle: tokens are built, put into a text, and read
 * back as parts, labels or typed names. The context blocks behind a message are built and parsed
 * in the same way, and then cut down to fit an edited text. The last test covers paths that were
 * typed without any token. Inputs are chosen for characters that could end a token or an element
 * too early, such as braces, brackets, quotes and backslashes.
 */
import { expect, it } from "vitest";
import {
  buildMcpToken,
  buildMentionToken,
  buildTerminalToken,
  createCommitRef,
  serializeCommitToken,
  splitMentionTokens,
  tokenizeMentions,
  withMentionLabels,
  withMentionTokens,
  withTypedMentions,
} from "../../chat";
import { codeReferenceToken, makeCodeReference } from "../../files";
import {
  buildFileMentionContext,
  buildSelectedFilesContext,
  parseFileMentionContextBlock,
  parseSelectedFilesContext,
} from "./fileMentionContext";
import { keptContext } from "./keptContext";
import { findPathsInText } from "./pathsInText";

it("reads every kind of mention as it was written", () => {
  // The empty second argument makes the short hash come from the full one: its first nine
  // characters, after the spaces around it are trimmed. The line break in the subject comes back
  // as a space.
  const commit = createCommitRef(" 0123456789ab ", "", "main", "Fix | and }\nthe \\ rest", "repo|x");
  const text = [
    buildMentionToken("file", "a.py"),
    " and ",
    buildMentionToken("folder", "{{cookiecutter.slug}}"),
    codeReferenceToken(makeCodeReference("/p/{a}/a.ts", 12, 4)),
    "@{coderef:1:C:\\a\\b.ts}",
    serializeCommitToken(commit),
    buildTerminalToken("k3x", `${"word ".repeat(20)}}\n`),
    buildMcpToken("a [b] \\", "files", "file:///a(1).md"),
    " @{file:} @{coderef:x:/p} @{terminal:a-b:c}",
  ].join("");
  const parts = splitMentionTokens(text);
  expect(parts).toMatchObject([
    { type: "file", displayName: "a.py" },
    { type: "text", value: " and " },
    { type: "folder", displayName: "{{cookiecutter.slug}}" },
    { type: "coderef", ref: { startLine: 4, endLine: 12, absPath: "/p/{a}/a.ts" } },
    { type: "coderef", ref: { absPath: "C:\\a\\b.ts" } },
    { type: "commit", ref: { ...commit, subject: "Fix | and } the \\ rest" } },
    { type: "terminal", captureId: "k3x" },
    { type: "mcp", name: "a [b] \\", serverName: "files", uri: "file:///a(1).md" },
    { type: "text", value: " @{file:} @{coderef:x:/p} @{terminal:a-b:c}" },
  ]);
  // Labels join without separators, so `b.ts:1` and the commit's `012345678` read as one run of
  // digits here.
  expect(withMentionLabels(text)).toMatch(
    /^a\.py and \{\{cookiecutter\.slug\}\}a\.ts:4-12b\.ts:1012345678word .*…a \[b\] \\ @\{file:\}/,
  );
  // The terminal text of more than 100 characters is cut to 60, with the ellipsis included.
  expect(parts[6]).toHaveProperty("label.length", 60);
  expect(commit.shortSha).toBe("012345678");
  // An unclosed mention directly before a complete one must not add a second token.
  expect(tokenizeMentions("@{file:@{terminal:a:b}")).toHaveLength(1);
});

it("shows mentions as they are typed where a message is edited, and knows them again", () => {
  const [a, ax] = ["a.ts", "a.tsx"].map((name) => buildMentionToken("file", name));
  // Both terminals get the same label on purpose. The typed text can't tell them apart, so their
  // order has to restore the right ids.
  const [first, second] = ["t1", "t2"].map((id) => buildTerminalToken(id, "npm test (1)"));
  const text = `Compare ${a}, ${ax}: ${first} and ${second}. Mail me@a.ts`;
  const typed = withTypedMentions(text);
  expect(typed).toBe("Compare @a.ts, @a.tsx: @npm test (1) and @npm test (1). Mail me@a.ts");
  expect(withMentionTokens(typed, text)).toBe(text);
  // The longer name must win over its beginning `a.ts`. A name that the earlier text didn't
  // mention stays as typed, and so does one that merely starts like a mention.
  expect(withMentionTokens("Only @a.tsx and @b.ts, not @a.tsxy", text)).toBe(
    `Only ${ax} and @b.ts, not @a.tsxy`,
  );
  expect(withMentionTokens("@a.ts", "No mentions")).toBe("@a.ts");
});

it("finds the paths of mentioned files again", () => {
  const mention = (path: string, relativePath = "") =>
    ({ kind: "file", path, relativePath, displayName: "" }) as const;
  // The first path has no relative one, so the full path is used, with forward slashes. The two
  // files named `a.ts` share one key, under which the first path stays.
  const block = buildFileMentionContext([
    mention('C:\\a\\"x" & <y>.ts'),
    mention("/p/src/a.ts", "src/a.ts"),
    mention("/p/lib/a.ts", "lib/a.ts"),
    { ...mention("/p/docs"), kind: "folder", expandedPaths: ["1", "2"] },
  ]);
  expect(block).toContain('<mentioned_folder path="/p/docs" files="2" />');
  // The element with path `z` stands behind the next section's header, so it must not be read as a
  // mentioned file.
  expect(
    parseFileMentionContextBlock(`Look${block}\n\n---\n[Terminal Output]\n<mentioned_file path="z" />`),
  ).toEqual({
    'file:"x" & <y>.ts': 'C:/a/"x" & <y>.ts',
    "file:a.ts": "src/a.ts",
    "folder:docs": "/p/docs",
  });
  expect(buildFileMentionContext([])).toBe("");
});

it("keeps for an edited text the context of the mentions that it still has, and no other", () => {
  const block = (...paths: string[]) =>
    buildFileMentionContext(
      paths.map((path) => ({ kind: "file", path, relativePath: path, displayName: "" })),
    );
  // The text `other />` looks like the end of a self-closing element, which must not cut the
  // terminal's content short.
  const printed = (...texts: string[]) =>
    `\n\n---\n[Terminal Output]\n${texts.map((text) => `<terminal-output>\n${text}\n</terminal-output>`).join("\n\n")}`;
  const output = printed("secret", "other />");
  const all = "@{file:a.ts} @{file:./a.ts} @{terminal:k1:env} @{terminal:k2:env}";
  const stored = `${all}${block("lib/a.ts", "a.ts")}${output}`;
  // `a.ts` finds `lib/a.ts`, the first path under that name. `./a.ts` has no key of its own, so it
  // falls back to the path `a.ts` without its prefix. Terminal outputs follow the order of the
  // edited text, so naming `k2` first swaps them.
  for (const [edited, context] of [
    [`Why? ${all}`, block("lib/a.ts", "a.ts") + output],
    ["@{file:a.ts}", block("lib/a.ts")],
    ["@{file:./a.ts}", block("a.ts")],
    ["@{terminal:k1:env}", printed("secret")],
    ["@{terminal:k2:env} or @{terminal:k1:env}", printed("other />", "secret")],
    ["Never mind", ""],
  ])
    expect(keptContext(stored, edited), edited).toBe(context);
  // One selection carries its text and the other is self-closing, so both forms have to count as
  // one content each to match the two mentions.
  const [unsaved, saved] = [
    '<file-selection path="a">\n&lt;br />\n</file-selection>',
    '<file-selection path="b" />',
  ];
  const lines = (...selections: string[]) =>
    `\n\n---\n[File Selection References]\n${selections.join("\n")}\nRead them.`;
  const [a, b] = ["@{coderef:1:a}", "@{coderef:2:b}"];
  // The closing sentence of the section survives along with the kept selection.
  expect(keptContext(a + b + lines(unsaved, saved), a)).toBe(lines(unsaved));
  const files = buildSelectedFilesContext(["a.ts", 'b "2".ts']);
  // Selected files have no mention in the text, so they stay even when every mention is gone.
  expect(keptContext(stored + files, "Never mind")).toBe(files);
  expect(parseSelectedFilesContext(stored + files + output)).toEqual(["a.ts", 'b "2".ts']);
});

it("tells paths from other words", () => {
  const paths = (text: string) => findPathsInText(text).map(({ path }) => path);
  // `./docs/readme` counts by its prefix, though it has no extension, and loses the full stop of
  // the sentence. `lib/` counts by its slash.
  expect(paths('see ./docs/readme. Then "src/app.py", (lib/) and ~/x; also .gitignore')).toEqual([
    "./docs/readme",
    "src/app.py",
    "lib/",
    "~/x",
    ".gitignore",
  ]);
  // `src/app` and `README` have neither an extension nor a telling prefix, and `b` is no known
  // extension. The web address yields nothing because its path part follows a colon, which can't
  // precede a candidate.
  expect(paths("1.2.3 10.0.0.1 .. src/app README https://host.example/src/app.py a.b")).toEqual([]);
});
