/*
 * Tests isCommandGranted against a real bash. A repeatable generator makes lines, and those that
 * are granted go to one bash process that finds no programs, so its handler for missing commands
 * only logs what would have started. Each log entry begins with the line's index in `passed`,
 * which leads back to the line that caused it.
 */
import { spawnSync } from "node:child_process";
import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { isCommandGranted } from "./commandGrants";

/**
 * readCommand marks calls of printf, test, export and read as fixed and takes a leading `A=1` for
 * an assignment, so these grants try its special cases.
 */
const GRANTS = ["ls", "cat", "git log", "echo", "printf", "test", "export", "read", "A=1"];

/** Characters with a special meaning in the shell, alone or in combination. */
const SIGNS = [
  ..." \t\n\r'\"\\$`#;&|<>(){}[]*?~!=-_,1aé",
  ...[
    "  ",
    " ",
    " ",
    "\\\n",
    "$$",
    "$'",
    '$"',
    "$(",
    "${",
    "$[",
    "$((",
    "((",
    "$A",
    "$_",
    "<<",
    "<<E",
    "\nE\n",
  ],
  ...["<<<", ">&", "2>&1", "&>", ">/dev/null", "&&", "||", "|&", " # ", "\\'", '\\"', "''", "{Z..a}", "A=1 "],
  ...[
    " -v ",
    "'a[$(evil)]'",
    "'$(evil)'",
    "; evil ",
    " evil ",
    "\nevil\n",
    "evil)",
    "; ls ",
    "| cat ",
    "PATH=",
  ],
];

const ONCE_PASSED = [
  "ls $$'\\' ; evil ; # '",
  'ls "$\\\n(evil)"',
  "ls $\\\n'\\' ' ; evil ; # '",
  "cat <\\\n<E\nls '\nE\nevil\n'",
  "printf -v 'a[$(evil)]' 1",
  "test -v 'a[$(evil)]'",
  "ls >&'$(evil)'",
  "A=1 evil",
  "'git log'",
];

/** Yields the same lines in every run: those above, variations of them, and random signs around a call. */
function* lines(count: number): Generator<string> {
  let seed = 1;
  const below = (limit: number) => {
    // The product stays below 2^53 and is thus exact. From 1 the seed becomes 48271, and 48271 % 9
    // = 4 picks the `printf` line first.
    seed = (seed * 48_271) % 0x7fff_ffff;
    return seed % limit;
  };
  const pick = (list: string[]) => list[below(list.length)];
  const signs = (most: number) => Array.from({ length: below(most + 1) }, () => pick(SIGNS)).join("");
  yield* ONCE_PASSED;
  for (let made = 0; made < count; made++) {
    const known = pick(ONCE_PASSED);
    const at = below(known.length);
    yield known.slice(0, at) + signs(2) + known.slice(at + below(3));
    const quote = pick(["'", '"', "#", ""]);
    // Between quotes or after `#`, `evil` is mere text and the line may pass, unless a sign ends
    // the quoting early.
    yield `${signs(below(2))}${pick(GRANTS)} ${signs(3)}${quote}${signs(2)}; evil ;${signs(2)}${quote}${signs(1)}`;
    yield `${pick(GRANTS)}${signs(6)}`;
  }
}

/** Runs each line without any programs. The shell notes which ones it would have started. */
const WATCH = `
PATH=/nowhere
command_not_found_handle() { printf '%s %s\\0' "$NUMBER" "$1\${2:+ $2}" >> "$STARTED"; }
NUMBER=0
while IFS= read -r -d '' LINE; do
  (eval "$LINE"; wait) </dev/null >/dev/null 2>&1
  NUMBER=$((NUMBER + 1))
done`;

it("lets no line pass in which bash starts another program or writes a file", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lines-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const [cwd, started] = [join(folder, "work"), join(folder, "started")];
  await mkdir(cwd);
  const grants = { starts: GRANTS, lines: [] };
  const paths = { placeOutside: async () => null, isOpenToRead: async () => true };
  const passed: string[] = [];
  for (const line of new Set(lines(6000)))
    if (await isCommandGranted(line, grants, { project: { folder: cwd }, paths })) passed.push(line);
  // A line can contain newlines, so NUL ends each one. The added `evil` shows that the handler
  // works; its index lies past the end of `passed`, hence the fallback below.
  const input = [...passed, "evil"].map((line) => `${line}\0`).join("");
  spawnSync("bash", ["--norc", "-c", WATCH], { cwd, input, env: { ...process.env, STARTED: started } });

  const calls = (await readFile(started, "utf8")).split("\0").filter(Boolean);
  const others = calls.filter((call) => !/^\d+ ((ls|cat)( |$)|git log$)/.test(call));
  expect(others.map((call) => passed[Number.parseInt(call, 10)] ?? "the last line")).toEqual([
    "the last line",
  ]);
  // Files made by redirections would land here, while the log lies outside.
  expect(await readdir(cwd)).toEqual([]);
  // If nearly every line were refused, the checks above would prove little.
  expect(passed.length).toBeGreaterThan(500);
}, 120_000);
