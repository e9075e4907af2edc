import { expect, it } from "vitest";
import { parseSource } from "./install/skillSource";
import { parseSkillFile } from "./skillFile";

const file = (head: string) => `---\nname: pdf\n${head}\n---\nBody`;

it.each([
  [
    "\uFEFF---\r\nname: pdf\r\ndescription: Reads it\r\nversion: 1.10\r\n---\r\nBody",
    { version: "1.10", description: "Reads it" },
  ],
  [
    file("description: >\n  Two\n  lines\nmetadata:\n  version: 2.0\nother: [1]"),
    { description: "Two lines", version: "2.0" },
  ],
  [
    file("description: x\nallowed-tools: Read, Bash(npx a b:*) Grep"),
    { allowedTools: ["Read", "Bash(npx a b:*)", "Grep"] },
  ],
  [
    file("description: x # note\ndisable-model-invocation: true"),
    { description: "x", disableModelInvocation: true },
  ],
  [
    file("argument-hint: [file] [format]\ndescription: >\n  Two\n  lines\ntools: *\nwhen: asked: always"),
    { description: "Two lines" },
  ],
  [
    file("description: [Beta] Draws\ncharts of `csv`\nmodel: any"),
    { description: "[Beta] Draws charts of `csv`" },
  ],
  [
    file('description: "PDF" forms, and what\'s in them'),
    { description: '"PDF" forms, and what\'s in them' },
  ],
])("reads the head of %j", async (text, head) => {
  expect(await parseSkillFile(text)).toMatchObject({ head, body: "Body" });
});

/** Heads like those in public collections of skills. */
it.each([
  [
    "pdf",
    "description: Fills in forms, and merges or splits PDFs.\nlicense: Proprietary. LICENSE.txt has all terms",
  ],
  ["docx", 'description: "Works with documents (.docx files) for: (1) new ones, (2) tracked changes"'],
  ["frontend-design", "description: Builds web pages — not generic ones. Use it for sites, posters & apps."],
  [
    "systematic-debugging",
    "description: Use when a test fails, before proposing fixes\nwhen_to_use: bugs: any\nversion: 1.1.0",
  ],
  ["writing-plans", "description: >-\n  Use when you have a design,\n  before touching code\nlanguages: all"],
  [
    "agent-browser",
    "description: Drives a browser.\nallowed-tools: Bash(npx agent-browser:*), Bash(agent-browser:*)",
  ],
  [
    "web-guidelines",
    'description: Reviews a page\nargument-hint: <file-or-pattern>\nmetadata:\n  author: me\n  version: "1.0.0"',
  ],
  ["convert", "description: Converts a file\nargument-hint: [file] [format]\nmodel: inherit"],
  [
    "weather",
    'description: Tells the weather\nmetadata: {"tool":{"emoji":"🌤️","requires":{"bins":["curl"]}}}',
  ],
])("loads the skill %s", async (name, fields) => {
  expect((await parseSkillFile(`---\nname: ${name}\n${fields}\n---\n\n# Body`)).head.name).toBe(name);
});

it.each([
  ["No head", /front matter/],
  [file("description: Use when: asked"), /can't be read: "description" holds a colon/],
  [file("description: x\ndisable-model-invocation: [a] b"), /can't be read/],
  [file("license: MIT"), /description/],
  [file(`description: ${"x".repeat(4097)}`), /4096/],
  ["---\nname: ../up\ndescription: x\n---", /lowercase/],
  [file(`description: x\nallowed-tools: ${"(".repeat(990_000)}`), /16000 characters/],
  [file(`description: "${"\\x".repeat(400_000)}"`), /16000 characters/],
])("says what is wrong with head %#", async (text, reason) => {
  await expect(parseSkillFile(text)).rejects.toThrow(reason);
});

it.each([
  [" a/b ", { kind: "github", ownerRepo: "a/b" }],
  ["https://github.com/a/b.git", { kind: "github", ownerRepo: "a/b" }],
  ["git@github.com:a/b.git", { kind: "github", ownerRepo: "a/b" }],
  ["github.com/a/b/tree/dev/x/y/", { kind: "github", ownerRepo: "a/b", ref: "dev", subPath: "x/y" }],
  [
    "https://github.com/a/b/blob/main/x/SKILL.md?plain=1",
    { kind: "github", ownerRepo: "a/b", ref: "main", subPath: "x" },
  ],
  ["https://git.example/a.git", { kind: "url", url: "https://git.example/a.git" }],
  ["https://me:word@git.example/a.git", undefined],
  ["https://github.com/a/b/tree/main/%2e%2e/x", undefined],
  ["ext::sh -c id", undefined],
])("takes %j as a source or not", (input, source) => {
  expect(parseSource(input)).toEqual(source);
});
