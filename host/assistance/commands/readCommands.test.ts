/*
 * Tests how slash commands are collected, on real files in a temporary folder that all tests of
 * this file share. Most tests go through `list`, which puts the folders in order and reads them;
 * the last one parses single texts without touching the disk.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { readCommandFile } from "./commandFile";
import { commandFolders } from "./commandFolders";
import { readCommands } from "./readCommands";

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "commands-"));
  // Some files here must not show up: `notes.md` lacks the ending `.prompt.md`, `2fast` starts
  // with a digit, `docs` is taken by a built-in, and `own/deploy.md` loses to the project's
  // `Deploy.md`, since case doesn't count.
  const files = {
    "project/.vantre/commands/review.md": "Our review of $1",
    "project/.claude/commands/web/Deploy.md":
      "---\ndescription: 'Ship it'\nargument-hint: <where>\n---\nGo to $ARGUMENTS\n",
    "project/.github/prompts/explain.prompt.md": "# Explain\n\nTell me",
    "project/.github/prompts/notes.md": "no prompt",
    "project/.claude/commands/2fast.md": "no name that can be typed",
    "project/.claude/commands/docs.md": "can't take a built-in's place",
    "own/deploy.md": "shadowed",
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
});
afterAll(() => rm(folder, { recursive: true, maxRetries: 10, force: true }));

/**
 * The home folder is one that doesn't exist, so the commands of whoever runs the tests stay out.
 * The shipped folder is relative, so the tests must run from the folder that contains `commands`.
 */
const list = (project: string | null) =>
  readCommands(
    commandFolders(
      project,
      { commandsDir: join(folder, "own"), shippedCommandsDir: "commands" },
      join(folder, "home"),
    ),
  );

it("lists the built-in commands first, and of those with one name the nearest", async () => {
  const commands = await list(join(folder, "project"));
  expect(commands.map(({ name, source }) => `${name} ${source}`)).toEqual([
    "docs vantre",
    "rename vantre",
    "review vantre",
    "Deploy claude",
    "explain copilot",
    "fix vantre",
    "implement vantre",
    "issue vantre",
    "issue_plan vantre",
  ]);
  // The quotes around the description are gone, and so is the line break at the end of the prompt.
  expect(commands[3]).toMatchObject({
    description: "Ship it",
    argumentHint: "<where>",
    content: "Go to $ARGUMENTS",
  });
});

it("follows links to folders, also where they lead round in circles", async () => {
  const commands = join(folder, "linked/.vantre/commands");
  await mkdir(join(folder, "linked/shared"), { recursive: true });
  await mkdir(commands, { recursive: true });
  await writeFile(join(folder, "linked/shared/tidy.md"), "Tidy up");
  // `round` and `again` both lead back to the folder that holds them, so without a record of
  // visited folders the walk would branch in two at each level. `out` leaves the project.
  for (const [name, target] of [
    ["team", "../../shared"],
    ["round", "."],
    ["again", "."],
    ["out", folder],
  ])
    await symlink(target, join(commands, name));
  // The first two names are the built-ins. Had `out` been followed, its files would stand before
  // `tidy`, since paths are sorted and "out" comes before "team".
  expect((await list(join(folder, "linked"))).map(({ name }) => name).slice(2, 4)).toEqual([
    "tidy",
    "deploy",
  ]);
});

it("offers the shipped commands without a project, each with a place for arguments", async () => {
  const commands = (await list(null)).filter(({ type }) => type === "file");
  expect(commands.map(({ name }) => name)).toEqual([
    "deploy",
    "fix",
    "implement",
    "issue",
    "issue_plan",
    "review",
  ]);
  // The first command is the test's own `deploy`, which has no place for arguments.
  for (const { content, description } of commands.slice(1)) {
    expect(content).toContain("$ARGUMENTS");
    expect(content).not.toContain("---");
    expect(description).toBeTruthy();
  }
});

// Without a head, the description is the first line that isn't blank, less its `#` marks. A head
// must start on the very first line, so the "---" in the third text stays part of the prompt.
it.each([
  ["text without a head", "# Title\n\nBody", "Title", "# Title\n\nBody"],
  ["a head with Windows line ends", "---\r\ndescription: D\r\n---\r\nBody\r\n", "D", "Body"],
  ["a rule that is no head", "Text\n---\nmore", "Text", "Text\n---\nmore"],
])("reads %s", (_what, text, description, content) => {
  expect(readCommandFile("x", "/x.md", "vantre", text)).toMatchObject({ description, content });
});
