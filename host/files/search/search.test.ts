/*
 * Runs the searches of contents and names with the real ripgrep on a small project in a temporary
 * folder. The project is written once and shared by the tests, which mostly compare whole lists of
 * hits. Tests that need larger sets of files put them in a folder of their own below it, search
 * only there and delete it at the end, so that later lists stay the same.
 */
import { execFileSync } from "node:child_process";
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { MOST_SEARCH_HITS, OUT_OF_TIME_LINE, type SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";
import { searchContents } from "./searchContents";
import { searchInOrder } from "./searchInOrder";
import { searchNames } from "./searchNames";

let root: string;
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), "vantre-search-"));
  // Not all of these may be found: the .gitignore rule hides dist, and a fixed option leaves out
  // node_modules. The hidden folder .github is searched. Since there is no .git folder, the rule
  // counts only thanks to --no-require-git.
  const files = {
    ".gitignore": "dist\n",
    "src/Main.c": "int main;\r\nvoid a.b;\nint aXb;\n",
    "src/odd\nname.c": "-e main\n",
    "src/min.js": `${"x".repeat(50_000)}NEEDLE${"y".repeat(50_000)}\n`,
    "dist/main.c": "main\n",
    ".github/main.yml": "name: main\n",
    "node_modules/a/main.js": "main\n",
  };
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(root, name)), { recursive: true });
    await writeFile(join(root, name), text);
  }
});
afterAll(() => rm(root, { recursive: true, maxRetries: 10 }));

const show = (hits: SearchHit[]) =>
  hits.map(({ file, line, content }) => `${file.slice(root.length + 1)}:${line}:${content}`);
const contents = async (text: string, isRegex = false, caseSensitive = false) =>
  show(await searchContents({ root, text, caseSensitive }, isRegex));

it("finds text as it is written, in the files that the tree shows", async () => {
  // Paths are sorted by character code, so the dot comes first and "Main.c" comes before "odd".
  // The line break inside the last name must not end its record early.
  expect(await contents("MAIN")).toEqual([
    ".github/main.yml:1:name: main",
    "src/Main.c:1:int main;",
    "src/odd\nname.c:1:-e main",
  ]);
  expect(await contents("a.b")).toEqual(["src/Main.c:2:void a.b;"]);
  expect(await contents("-e m")).toHaveLength(1);
  expect(await contents("MAIN", false, true)).toEqual([]);
  expect(await contents("nowhere")).toEqual([]);
});

it("finds patterns, and says what is wrong with a broken one", async () => {
  expect(await contents("a.b", true)).toHaveLength(2);
  // Ripgrep's default engine has no lookahead, so this needs --engine=auto.
  expect(await contents("int (?=main)", true)).toEqual(["src/Main.c:1:int main;"]);
  expect(await contents("main;$", true)).toEqual(["src/Main.c:1:int main;"]);
  // A pattern that names the carriage return is run without --crlf, so that it can match this
  // character. The hit still lacks it, because shorten() removes it.
  expect(await contents("main;\\r$", true)).toEqual(["src/Main.c:1:int main;"]);
  await expect(contents("(", true)).rejects.toThrow("unclosed group");
});

it("finds text in files that Excel and PowerShell saved for Windows", async () => {
  const folder = join(root, "tables");
  await mkdir(folder);
  const text = "Name;Betrag (€)\r\n2025;Müller – Söhne;Telekom\r\nCafé";
  await writeFile(join(folder, "new.csv"), text);
  await writeFile(join(folder, "marked.csv"), `\uFEFF${text}`);
  // In Windows-1252, these two characters have other codes than in Latin-1.
  const bytes = Buffer.from(text.replace("€", "\x80").replace("–", "\x96"), "latin1");
  await writeFile(join(folder, "old.csv"), bytes);
  await writeFile(join(folder, "shell.csv"), `\uFEFF${text}`, "utf16le");
  const found = async (wanted: string, isRegex: boolean) =>
    (await searchContents({ root: folder, text: wanted }, isRegex)).map(
      ({ file, line, content }) => `${file.slice(folder.length + 1)}:${line}:${content}`,
    );
  const inAll = (line: string) => ["marked", "new", "old", "shell"].map((name) => `${name}.csv:${line}`);
  expect(await found("MÜLLER", false)).toEqual(inAll("2:2025;Müller – Söhne;Telekom"));
  // An ASCII text is no reason for a second search by itself. But the hit in old.csv comes back
  // with U+FFFD in place of its ü, which makes inEveryEncoding() search that file again as
  // Windows-1252.
  expect(await found("telekom", false)).toEqual(inAll("2:2025;Müller – Söhne;Telekom"));
  // Ripgrep's dot doesn't match a byte that isn't valid UTF-8, so the first search misses old.csv.
  // The unescaped dot in the pattern leads to the second one.
  expect(await found("2025.*Telekom", true)).toEqual(inAll("2:2025;Müller – Söhne;Telekom"));
  expect(await found("€", false)).toEqual(inAll("1:Name;Betrag (€)"));
  expect(await found("caf[éè]$", true)).toEqual(inAll("3:Café"));
  await rm(folder, { recursive: true });
});

it("finds what there is when something can't be read", async () => {
  let found = "";
  const begin = () => (output: string) => {
    found += output;
    return "";
  };
  // The path "unreadable" doesn't exist. A message about it would make ripgrep() throw, since the
  // reader leaves no rest, but --no-messages holds it back.
  expect(await ripgrep(root, ["--files-with-matches", "int main", "src", "unreadable"], begin)).toBe(true);
  expect(found).toBe("src/Main.c\0");
});

it("gives the same first results whenever there are more than it shows", async () => {
  const folder = join(root, "many");
  const lines = "word\n".repeat(120);
  await mkdir(folder);
  const names = Array.from({ length: 50 }, (_, index) => `${index + 100}.txt`);
  await Promise.all(names.map((name) => writeFile(join(folder, name), lines)));
  const search = () => searchContents({ root: folder, text: "word" }, false);
  const [first, again] = [await search(), await search()];
  expect(first).toHaveLength(MOST_SEARCH_HITS.lines + 1);
  expect(again).toEqual(first);
  // The 41 files from 100.txt to 140.txt give 41 × 120 = 4920 hits, so the last hit wanted lies in
  // the next file.
  expect(first.at(-1)?.file).toBe(join(folder, "141.txt"));
  await rm(folder, { recursive: true });
});

it.skipIf(process.platform === "win32")("says so when its time is over", async () => {
  const pipe = join(root, "pipe");
  execFileSync("mkfifo", [pipe]);
  // Reading the pipe never ends, since nobody writes into it.
  const hits = await searchInOrder(root, ["x", "--", "pipe"], 10, () => "", 300);
  // The timeout kills ripgrep, so its exit code is null although the reader hasn't asked for an
  // end. This is how ripgrep() tells a lack of time from enough hits.
  expect(hits).toEqual([{ file: root, line: OUT_OF_TIME_LINE, content: "" }]);
  await rm(pipe);
});

it.skipIf(process.platform !== "linux").each<[string, (folder: string) => Promise<void>]>([
  ["an ignore file", (folder) => symlink("/dev/zero", join(folder, ".gitignore"))],
  [
    "a line",
    async (folder) => {
      // With --no-ignore, build.txt would be a second hit. So this also checks that the retry
      // without huge files is enough here and keeps the ignore rules.
      await writeFile(join(folder, ".gitignore"), "build.txt");
      await writeFile(join(folder, "build.txt"), "word\n");
      await writeFile(join(folder, "data.json"), Buffer.alloc(300_000_000, "x"));
    },
  ],
])(
  "gets past %s without an end",
  async (_what, prepare) => {
    const folder = join(root, "endless");
    await mkdir(folder);
    await prepare(folder);
    await writeFile(join(folder, "a.txt"), "word\n");
    expect(await searchContents({ root: folder, text: "word" }, false)).toEqual([
      { file: join(folder, "a.txt"), line: 1, content: "word" },
    ]);
    await rm(folder, { recursive: true });
  },
  60_000,
);

it("shows a long line around its match", async () => {
  // Each ä takes two bytes, so ripgrep reports column 10,001 for a match that only 5000 characters
  // precede. Used as a character position, this would cut out nothing but ö.
  await writeFile(join(root, "long.txt"), `${"ä".repeat(5000)}wanted${"ö".repeat(5000)}`);
  expect((await contents("wanted"))[0]).toContain("äwantedö");
  const [hit] = await contents("needle");
  expect(hit?.length).toBeLessThan(2100);
  expect(hit).toContain("xNEEDLEy");
});

it("finds files by name and by path", async () => {
  expect(show(await searchNames({ root, text: "main" }))).toEqual([
    ".github/main.yml:0:main.yml",
    "src/Main.c:0:Main.c",
  ]);
  // A text with a slash can only match the path, so the hit shows the whole path. The capital M
  // keeps out src/min.js.
  expect(show(await searchNames({ root, text: "src/M", caseSensitive: true }))).toEqual([
    "src/Main.c:0:src/Main.c",
  ]);
});

it("finds a name with accents in either form", async () => {
  const name = "Übersicht.md".normalize("NFD");
  await writeFile(join(root, name), "");
  expect(show(await searchNames({ root, text: "über" }))).toEqual([`${name}:0:${name}`]);
});

it("fails the search itself when its output can't be used", async () => {
  const text = { toString: 1 } as never;
  await expect(searchNames({ root, text, caseSensitive: true })).rejects.toThrow(TypeError);
});
