/*
 * Runs the file tools against real files in a temporary folder: every test gets a fresh project
 * inside a fresh outer folder, so that there is also a place beyond the project. `prepare` checks
 * a call's arguments and gives back its consent and change, and `use` runs the call as well. The
 * chat paths in `context` remember what the chat has read or written, so the order of reads,
 * outside changes and tool calls within a test matters. The review is replaced by a stub that
 * notes in `writes` when a write begins and finishes.
 */
import { execFileSync } from "node:child_process";
import { mkdir, mkdtemp, readFile, rename, rm, stat, symlink, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@napi-rs/canvas";
import { strToU8, zipSync } from "fflate";
import { imageSize } from "image-size";
import { afterAll, afterEach, beforeEach, expect, it } from "vitest";
import type { ContentBlock } from "../../../contract";
import { createThreads } from "../../threads/threads";
import type { MadeDocuments } from "../changes/madeDocuments";
import { createShells } from "../commands/shells";
import { createChatPaths } from "../paths/chatPaths";
import { type BashServices, createBash } from "./bash";
import { checkArguments } from "./checkArguments";
import { createEdit } from "./edit";
import type { WriteKeeper } from "./fileChange";
import { globTool } from "./glob";
import { createGrep } from "./grep";
import { createNotebookEdit } from "./notebookEdit";
import { createRead } from "./read";
import type { PreparedCall, Tool, ToolContext } from "./tool";
import { createWrite } from "./write";

/**
 * Lets writes go straight through and reports no file as holding unkept text. The two tests about
 * kept text replace one of these methods with their own.
 */
const madeDocuments: Pick<MadeDocuments, "writeOver" | "holdsUnkept"> = {
  writeOver: (_file, write) => write(),
  holdsUnkept: async () => false,
};
/**
 * The parent of `project`. Files put here lie beyond the project, but are still removed after the
 * test.
 */
let outside: string;
let project: string;
let context: ToolContext;
let writes: string[];
/**
 * The shells and the worker threads are shared by the tests and closed once at the end, while the
 * variables above are set anew before each test.
 */
const shells = createShells();
const threads = createThreads(1);
const read = createRead(threads);

/**
 * Since `isAsReviewed` says no, a reply mentions changes by others whenever the chat paths notice
 * one.
 */
const fileChanges: WriteKeeper = {
  isAsReviewed: async () => false,
  writeForChat: async (_file, write) => {
    writes.push("begin");
    // The stub has to call `write` itself, as otherwise nothing would reach the disk. If `write`
    // throws, "finish" is missing from the list.
    await write();
    writes.push("finish");
  },
};

beforeEach(async () => {
  outside = await mkdtemp(join(tmpdir(), "tools-"));
  project = join(outside, "project");
  await mkdir(project);
  writes = [];
  // The function passed last to createChatPaths maps former.txt to present.txt. The two tests
  // about renamed files depend on it; other paths come back as they are.
  context = {
    callId: "call",
    chatId: "chat",
    project: { id: project, folder: project },
    mode: () => 4,
    signal: new AbortController().signal,
    paths: createChatPaths(
      project,
      { isProjectThere: () => true, toolOutput: () => join(project, "out") },
      async () => [project],
      undefined,
      undefined,
      undefined,
      (path) => path.replace(/former\.txt$/, "present.txt"),
    ),
    askFirst: async () => {},
    showOutput: () => {},
  };
});
// With `maxRetries`, Node repeats the removal after errors such as EBUSY or ENOTEMPTY instead of
// failing at once.
afterEach(() => rm(outside, { recursive: true, maxRetries: 10 }));
afterAll(() => Promise.all([shells.stopAll(), threads.close()]));

/**
 * Writes to the disk without any tool, so the chat paths don't learn of it. In the tests this
 * plays the user or another program.
 */
const put = (name: string, text: string | Buffer) => writeFile(join(project, name), text);
const get = (name: string) => readFile(join(project, name), "utf8");
/**
 * Reads `context` at the time of the call, so a test can swap it halfway and act as another chat
 * from then on.
 */
const prepare = async (tool: Tool, input: Record<string, unknown>): Promise<PreparedCall> =>
  tool.prepare(checkArguments(tool.parameters, input), context);
/**
 * Passes no approval to `run`, so a script written this way isn't allowed to be started
 * afterwards.
 */
const use = async (tool: Tool, input: Record<string, unknown>) => (await prepare(tool, input)).run();
const about = { what: "w", why: "y" };

it("reads text with line numbers, in parts", async () => {
  await put("a.txt", "one\r\ntwo\nthree\n");
  expect(await use(read, { file_path: "a.txt" })).toMatchObject({
    raw: "     1\tone\n     2\ttwo\n     3\tthree",
  });
  expect(await use(read, { file_path: "a.txt", offset: "2", limit: 1 })).toMatchObject({
    raw: "     2\ttwo",
    forModel: "     2\ttwo\n[More lines follow; go on with offset 3.]",
  });
  expect(await use(read, { file_path: "a.txt", offset: 9 })).toMatchObject({
    forModel: "[The file has only 3 lines.]",
  });
});

it("reads a table that Excel saved for Windows, and a damaged text as what it is", async () => {
  await put("marks.csv", Buffer.from("Amélie;1 \x80\r\nMia Schäfer;2 \x80\r\n", "latin1"));
  expect(await use(read, { file_path: "marks.csv" })).toMatchObject({
    raw: "     1\tAmélie;1 €\n     2\tMia Schäfer;2 €",
  });
  // The last "…" takes three bytes in UTF-8 and loses one of them. The text must still be read as
  // UTF-8 with one replacement character; read as Windows-1252, its intact letters would be
  // garbled too.
  await put("cut.txt", Buffer.from("né… né…").subarray(0, -1));
  expect(await use(read, { file_path: "cut.txt" })).toMatchObject({ raw: "     1\tné… né\uFFFD" });
});

it.each([
  [createEdit(fileChanges, madeDocuments), { old_string: "Theo", new_string: "Lea" }],
  [createWrite(fileChanges, madeDocuments), { content: "Lea" }],
])("tells with $name that the user still has the table open in another program", async (tool, change) => {
  await put("loans.csv", "Theo");
  // Write refuses to replace an existing file that the chat hasn't read, so this has to come
  // before the change.
  await use(read, { file_path: "loans.csv" });
  // LibreOffice puts a lock file with such a name beside a document while it's open. An empty one
  // is enough to be noticed.
  await put(".~lock.loans.csv#", "");
  const { raw } = await use(tool, { file_path: "loans.csv", ...change });
  expect(raw).toContain('The user still has "loans.csv" open in another program.');
});

it("pages through a line that is too long to show", async () => {
  await put("long.txt", `${"a".repeat(50_000)}${"b".repeat(100)}\nend`);
  expect((await use(read, { file_path: "long.txt" })).forModel).toMatch(
    /call Read to go on with offset 1 and column 50001/,
  );
  expect(await use(read, { file_path: "long.txt", column: 50_001 })).toMatchObject({
    raw: `     1\t${"b".repeat(100)}\n     2\tend`,
  });
  expect(await use(read, { file_path: "long.txt", offset: 2 })).toMatchObject({ raw: "     2\tend" });
});

it("reads several files, pictures among them, and tells each failure", async () => {
  const png = Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
    "base64",
  );
  await put("a.txt", "one");
  // The name promises text, so the type image/png expected below must come from the content.
  await put("wrong-name.txt", png);
  // The list arrives as JSON inside a string. A missing file and a folder get an error of their
  // own in the results, and the call as a whole still succeeds.
  const { raw, forModel } = await use(read, { file_path: '["a.txt", "wrong-name.txt", "gone.txt", "."]' });
  expect(raw).toEqual({
    _batch: true,
    results: {
      "a.txt": { success: true, output: "     1\tone" },
      "wrong-name.txt": {
        success: true,
        output: { type: "image", fileName: "wrong-name.txt", mimeType: "image/png", fileSize: png.length },
      },
      "gone.txt": { success: false, error: "file_not_found: gone.txt" },
      ".": { success: false, error: "is_directory" },
    },
  });
  // The picture's data goes to the model alone; `raw` just describes it by name, type and size.
  expect(forModel).toContainEqual({
    type: "image",
    source: { type: "base64", media_type: "image/png", data: expect.stringMatching(/^iVBOR/) },
  });
});

it("shows the pages of a scanned PDF as pictures", async () => {
  const scan = new PDFDocument();
  // With a width of 100, the heights make pages whose ratios of height to width are 1, 2 and 3, so
  // a picture's shape tells which page it shows, at whatever resolution it was drawn.
  for (const height of [100, 200, 300]) {
    scan.beginPage(100, height).fillRect(0, 0, 50, 50);
    scan.endPage();
  }
  await put("scan.pdf", scan.close());
  const { forModel } = await use(read, { file_path: "scan.pdf", pages: "3, 1", render: true });
  const [title, ...pages] = forModel as ContentBlock[];
  expect(title).toEqual({ type: "text", text: "scan.pdf, pages 3, 1 of 3:" });
  const shapes = pages.map((page) => {
    const data = page.type === "image" && page.source.type === "base64" ? page.source.data : "";
    const { width, height } = imageSize(Buffer.from(data, "base64"));
    return Math.round(height / width);
  });
  // Page 3 comes before page 1, so the order of the request is kept and not that of the document.
  expect(shapes).toEqual([3, 1]);
});

it("edits a file with its line ends, rights and links, and shows what changes", async () => {
  await writeFile(join(project, "real.sh"), "a\r\nb\r\nc\r\n", { mode: 0o755 });
  // The edit goes through this link. Reading real.sh afterwards shows that the target was changed,
  // and that the link wasn't replaced by a file of its own.
  await symlink("real.sh", join(project, "link.sh"));
  const edit = createEdit(fileChanges, madeDocuments);
  // The model's "a\nb" has to match "a\r\nb" in the file. In a JavaScript replacement string, "$&"
  // would insert the matched text, so the expected result also proves that the new text is taken
  // literally.
  const call = await prepare(edit, {
    file_path: "link.sh",
    old_string: "a\nb",
    new_string: "a\nB$&",
    ...about,
  });
  expect(call.change).toMatchObject({
    action: "edit",
    isExternal: false,
    changed: { line: 1, before: "a\r\nb\r\nc\r\n", after: "a\r\nB$&\r\nc\r\n" },
    editWhat: "w",
  });
  await call.run();
  expect(await get("real.sh")).toBe("a\r\nB$&\r\nc\r\n");
  // The mask removes the bits for the file type and leaves the permissions.
  expect((await stat(join(project, "real.sh"))).mode & 0o777).toBe(0o755);
  expect(writes).toEqual(["begin", "finish"]);

  // With mixed line ends, the passage keeps the plain \n that it has in the file, and the \r\n
  // before it stays untouched.
  await put("mixed.txt", "a\r\nb\nc\n");
  await use(edit, { file_path: "mixed.txt", old_string: "b\nc", new_string: "d\ne", ...about });
  expect(await get("mixed.txt")).toBe("a\r\nd\ne\n");
});

it("keeps the text from before when an edit deletes a paragraph, but not for each word", async () => {
  const paragraph =
    "Mrs Roth pays the second half later, as we agreed when she came by with the keys on Friday evening.";
  await put("report.md", `# June\n\n${paragraph}\n\nAll is well.\n`);
  const kept: string[] = [];
  const edit = createEdit(fileChanges, {
    writeOver: async ({ filePath }, write) => {
      // Reads the file before calling `write`, as afterwards the old text would be gone.
      kept.push(await readFile(filePath, "utf8"));
      return write();
    },
  });
  const replace = (old_string: string, new_string: string) =>
    use(edit, { file_path: "report.md", old_string, new_string, ...about });
  await replace("All is well.", "Fine.");
  await replace(`${paragraph}\n\n`, "");
  expect(await get("report.md")).toBe("# June\n\nFine.\n");
  // The one kept text already contains "Fine.", so the small edit before it went past `writeOver`,
  // and just the deleted paragraph led to a copy.
  expect(kept).toEqual([`# June\n\n${paragraph}\n\nFine.\n`]);
});

it("has a text read in which the user has written too, and says which lines are gone when it's written anew", async () => {
  // Makes every file count as holding text that isn't kept anywhere else, which turns on the
  // stricter check before overwriting.
  const write = createWrite(fileChanges, { ...madeDocuments, holdsUnkept: async () => true });
  const report = (content: string) => use(write, { file_path: "status.md", content, ...about });
  await report("# Monday\n\nAll is well.\n");
  await put("status.md", "# Monday\n\nAsk Karin.\nAll is well.\n");
  // Each run of a routine is a chat of its own.
  const chatId = "next run";
  // The new chat gets chat paths that remember nothing, so status.md counts as unread although an
  // earlier chat wrote it.
  context = {
    ...context,
    chatId,
    paths: createChatPaths(project, { isProjectThere: () => true, toolOutput: () => "" }, async () => [
      project,
    ]),
  };
  // The second try is refused like the first. Without unkept text, a repeated call would go
  // through, as config.txt shows further down.
  for (const _ of [1, 2])
    await expect(report("# Tuesday\n")).rejects.toThrow("Read it first, and keep what is theirs");
  await use(read, { file_path: "status.md" });
  const told = await report("# Tuesday\n\nAll is well.\n");
  // "All is well." is in the new text too, so it isn't listed among the lost lines; the heading
  // and the user's line are.
  expect(told.raw).toMatch(/These lines are gone now:\n# Monday\nAsk Karin\.$/);
  // By now, the chat's model knows the text as its own.
  expect((await report("# Wednesday\n")).raw).not.toContain("gone");
});

it("leaves a script that makes a document out of the review", async () => {
  await use(createWrite(fileChanges, madeDocuments), {
    file_path: ".vantre/artifacts/.temp/letter.py",
    content: "1",
  });
  expect(await get(".vantre/artifacts/.temp/letter.py")).toBe("1");
  // For a working file, prepareFileChange calls its write directly and not through `writeForChat`,
  // so the stub has noted nothing although the file exists.
  expect(writes).toEqual([]);
});

// An empty list means that neither check is made, "review" alone that just `fileChanges` is asked,
// and all three that `commandChanges` also looks before and after. Similar commands mark the
// border: `npm run build` stays at "review", while `npm run build-letters` gets the full check.
// The commands really run, and with `--version` npm prints its version instead of starting a
// script. The project has no gradlew, but a failing command is looked at all the same.
it.each([
  ["ls && git status | head", []],
  ["echo one > letter.txt", ["review", "begin", "end"]],
  ["npm run build-letters --version", ["review", "begin", "end"]],
  ["npm test --version -- -u", ["review", "begin", "end"]],
  ["cd . && ./gradlew -q clean :app:test 2>&1 | tail -1", ["review"]],
  ["./gradlew test; ./gradlew format | tail -1", ["review", "begin", "end"]],
  ["uv run pytest -q 2>&1 | tail -1", ["review"]],
  ["uv run ruff check --fix | tail -1", ["review", "begin", "end"]],
  ["touch activate && source ./activate && npm run build --version", ["review"]],
  ["mkdir -p .vantre/artifacts && cd .vantre/artifacts && ls", ["review", "begin", "end"]],
])(
  "looks at files before and after a command only where it may have written some: %s",
  async (command, looks) => {
    const seen: string[] = [];
    const bash = createBash({
      shells,
      fileChanges: {
        ...fileChanges,
        beginCommand: async () => void seen.push("review"),
        checkAfterCommand: async () => {},
        noteCommandWrites: async () => {},
      },
      commandChanges: {
        // What this returns is called once the command is over, so "end" in the list proves that
        // the second look took place.
        async beginCommand() {
          seen.push("begin");
          return async () => {
            seen.push("end");
            return "";
          };
        },
      },
    } as Partial<BashServices> as BashServices);
    await use(bash, { command, description: "Try it" });
    // The set drops repeated entries and keeps the order in which they first came, so it doesn't
    // matter how often a check is made.
    expect([...new Set(seen)]).toEqual(looks);
  },
);

it("covers a script's run with the yes to its whole text, as long as it stays as it was", async () => {
  const script = ".vantre/artifacts/.temp/letter.py";
  const write = createWrite(fileChanges, madeDocuments);
  // Needs no services, since these calls to Bash are prepared to see their consent, but never run.
  const bash = createBash({} as BashServices);
  const toRun = async (command = `python3 ${script}`) =>
    (await prepare(bash, { command, description: "Make it" })).consent;
  const covered = expect.objectContaining({ isCovered: true });

  let shown: unknown;
  // Writes the script with or without the user's yes. It returns what the question would show, and
  // leaves in `shown` what the chat shows.
  const change = async (content: string, isApproved: boolean) => {
    const { consent, change, run } = await prepare(write, { file_path: script, content });
    await run(isApproved);
    shown = change?.changed;
    return consent;
  };
  expect(await change("one", true)).toMatchObject({ starts: true });
  expect(await toRun()).toEqual(covered);
  // The yes was for the script, so it doesn't extend to another command chained to it.
  expect(await toRun(`python3 ${script} && rm x`)).not.toEqual(covered);
  expect(await change("two", true)).toMatchObject({ starts: true });
  expect(await toRun()).toEqual(covered);
  // Without approval, `allowStart` isn't called. The text on disk then differs from the one last
  // approved, and running it needs a question again.
  await change("written unasked\n", false);
  expect(await toRun()).not.toEqual(covered);
  // The user hasn't seen the old text, so the question shows the whole new one. The chat shows what changes.
  const changed = { line: 1, before: "", after: "written unasked\nand more" };
  expect(await change(changed.after, true)).toMatchObject({ starts: true, changed });
  expect(shown).toEqual({ ...changed, before: "written unasked\n" });
  expect(await toRun()).toEqual(covered);
});

it("rewrites a file with the byte-order mark and the line ends that the model doesn't see", async () => {
  const write = createWrite(fileChanges, madeDocuments);
  // Each row holds the text on disk, what the model writes and what must come out. The first gets
  // its mark and \r\n back. The second had mixed line ends, so \n stays. In the third, the model
  // wrote a \r itself, so its line ends are left as they are.
  const cases = [
    ["\uFEFFone\r\ntwo\r\n", "1\n2\n", "\uFEFF1\r\n2\r\n"],
    ["one\r\ntwo\n", "1\n2\n", "1\n2\n"],
    ["one\r\n", "1\r\n2\n", "1\r\n2\n"],
  ];
  for (const [place, [before, content, after]] of cases.entries()) {
    await put(`${place}.cs`, before);
    await use(read, { file_path: `${place}.cs` });
    await use(write, { file_path: `${place}.cs`, content, ...about });
    expect(await get(`${place}.cs`)).toBe(after);
  }
});

it("makes tables for the user so that Excel shows their umlauts, and leaves those of a program alone", async () => {
  const write = createWrite(fileChanges, madeDocuments);
  const edit = createEdit(fileChanges, madeDocuments);
  // Excel recognises UTF-8 by the byte-order mark, so a table in this folder gets one. The same
  // table in the project's own folder must not, since a program may stumble over it.
  const made = ".vantre/artifacts/marks.csv";
  for (const file_path of [made, "marks.csv"]) {
    await use(write, { file_path, content: "Name;Mark\nJäger;1\n", ...about });
    // "Name" stands directly behind the byte-order mark, so this edit would be the one to lose it.
    await use(edit, { file_path, old_string: "Name", new_string: "Child", ...about });
    await use(edit, { file_path, old_string: "Jäger;1", new_string: "Müller;2", ...about });
  }
  expect([await get(made), await get("marks.csv")]).toEqual([
    "\uFEFFChild;Mark\nMüller;2\n",
    "Child;Mark\nMüller;2\n",
  ]);
  // The mark is in the file, but Read doesn't show it, so the model can't copy it into a passage
  // to replace.
  expect(await use(read, { file_path: made })).toMatchObject({ raw: "     1\tChild;Mark\n     2\tMüller;2" });
});

it("doesn't write plain text as a Word file, which no program could open", async () => {
  const call = { file_path: "letter.docx", content: "Dear all", ...about };
  await expect(use(createWrite(fileChanges, madeDocuments), call)).rejects.toThrow("Make it with a script");
});

it.each([
  ["zzz", /isn't in the file/],
  ["  a", /lines 1 to 1 differ from it in blanks/],
  ["x", /2 times/],
])("says why %j can't be replaced", async (old_string, message) => {
  await put("a.txt", "\ta\nx\nx\n");
  await expect(
    use(createEdit(fileChanges, madeDocuments), {
      file_path: "a.txt",
      old_string,
      new_string: "n",
      ...about,
    }),
  ).rejects.toThrow(message);
  // The passage is looked up before the write begins, so a failed edit leaves no trace in the
  // review.
  expect(writes).toEqual([]);
});

it("edits by the passage, whatever else has changed, and writes over no text that it doesn't know", async () => {
  const edit = createEdit(fileChanges, madeDocuments);
  const write = createWrite(fileChanges, madeDocuments);
  const change = { file_path: "a.txt", old_string: "one", new_string: "two", ...about };
  await put("a.txt", "one");
  await use(read, { file_path: "a.txt" });
  // Changes the file's time but not its text. The reply below must not speak of changes by others,
  // so the time alone doesn't count.
  await utimes(join(project, "a.txt"), new Date(), new Date());
  expect(await use(edit, change)).toEqual({ raw: "Edited a.txt." });

  await put("a.txt", "one, by the user");
  const rewrite = { file_path: "a.txt", content: "x", ...about };
  // Write would replace the user's words as well, so it's refused. The edit prepared next touches
  // just its own passage and may go ahead.
  await expect(use(write, rewrite)).rejects.toThrow(/changed since/);
  // The file changes between `prepare` and `run`, as it can while the user is being asked. The
  // edit is then made in the present text, so the words added meanwhile survive.
  const waiting = await prepare(edit, change);
  await put("a.txt", "one, and more by the user");
  expect(await waiting.run()).toEqual({
    raw: expect.stringMatching(/^Edited a\.txt\. Somebody else has changed/),
  });
  expect(await get("a.txt")).toBe("two, and more by the user");

  // The user's words would end up behind the new line.
  const longer = { ...change, old_string: "two", new_string: "two\nthree" };
  await put("a.txt", "two, and even more by the user");
  await expect(use(edit, longer)).rejects.toThrow(/changed since/);
  // Once the chat has read the user's words, the same kind of edit is allowed, here with a longer
  // passage.
  await use(read, { file_path: "a.txt" });
  expect(await use(edit, { ...longer, old_string: "two, and" })).toEqual({ raw: "Edited a.txt." });

  // When prepared, "two" occurs once, but twice when run. The replacement is worked out before
  // anything is written, so the file stays as the user left it.
  const late = await prepare(edit, { ...change, old_string: "two", new_string: "three" });
  await put("a.txt", "two and two");
  await expect(late.run()).rejects.toThrow(/2 times/);
  expect(await get("a.txt")).toBe("two and two");

  await put("config.txt", "the user's");
  const unread = { ...rewrite, file_path: "config.txt" };
  await expect(use(write, unread)).rejects.toThrow(/exists already/);
  // The refusal serves as a warning, so the same call goes through the second time.
  await use(write, unread);
  expect(await get("config.txt")).toBe("x");

  // As Windows-1252, these bytes read "Müller;5 €". The edit must keep that encoding, so ä is the
  // single byte 0xE4 afterwards.
  await put("list.csv", Buffer.from("M\xfcller;5 \x80\r\n", "latin1"));
  await use(edit, { ...change, file_path: "list.csv", old_string: "Müller;5", new_string: "Jäger;6" });
  expect(await readFile(join(project, "list.csv"), "latin1")).toBe("J\xe4ger;6 \x80\r\n");
  // Windows-1252 has no arrow. The whole table therefore becomes UTF-8, gets a byte-order mark and
  // keeps its \r\n, and the reply says so.
  const sign = await use(edit, { ...change, file_path: "list.csv", old_string: "6", new_string: "→ 6" });
  expect(sign).toMatchObject({ raw: expect.stringMatching(/now it's in UTF-8/) });
  expect(await get("list.csv")).toBe("\uFEFFJäger;→ 6 €\r\n");

  // Read names the encoding to the model, and the edit writes UTF-16 again, with its mark and line
  // end.
  await put("out.txt", Buffer.from("\uFEFFone ✓\r\n", "utf16le"));
  expect(await use(read, { file_path: "out.txt" })).toMatchObject({
    raw: "     1\tone ✓",
    forModel: expect.stringMatching(/^\[In utf-16le, .*\n {5}1\tone ✓$/),
  });
  await use(edit, { ...change, file_path: "out.txt", old_string: "one", new_string: "two" });
  expect(await readFile(join(project, "out.txt"), "utf16le")).toBe("\uFEFFtwo ✓\r\n");
  // Here a program has added text in another encoding.
  const mixed = Buffer.concat([Buffer.from("\uFEFFf", "utf16le"), Buffer.from("end")]);
  // In the first, 0x81 can't begin a character in UTF-8 and stands for none in Windows-1252. The
  // second has an odd number of bytes, which UTF-16 can't have. Both contain "f", so it's the
  // encoding that stops the edit and not a missing passage.
  for (const bytes of [Buffer.from([0x66, 0x81, 0x72]), mixed]) {
    await put("other.txt", bytes);
    await expect(use(edit, { ...change, file_path: "other.txt", old_string: "f" })).rejects.toThrow(
      /encoding/,
    );
  }
});

it("names the present path of a file that the user has renamed, and makes no second one unwarned", async () => {
  await put("present.txt", "one");
  const former = { file_path: "former.txt", ...about };
  const write = createWrite(fileChanges, madeDocuments);
  for (const [tool, input] of [
    [read, { file_path: "former.txt" }],
    [createEdit(fileChanges, madeDocuments), { ...former, old_string: "one", new_string: "two" }],
    [write, { ...former, content: "two" }],
  ] as const)
    await expect(use(tool, input)).rejects.toThrow("former.txt is present.txt now");
  // Write was already refused once in the loop above, so the repeated call counts as meant and
  // makes a new file under the old name.
  await use(write, { ...former, content: "new" });
  expect(await get("former.txt")).toBe("new");
});

it("needn't read a file again that the user has renamed, unless it has changed", async () => {
  await put("former.txt", "one");
  await use(read, { file_path: "former.txt" });
  await rename(join(project, "former.txt"), join(project, "present.txt"));
  const write = createWrite(fileChanges, madeDocuments);
  const present = { file_path: "present.txt", content: "two", ...about };
  // The chat read the file under its former name, and that knowledge carries over to the new one.
  // Other text is therefore noticed as a change.
  await put("present.txt", "one, by somebody else");
  await expect(use(write, present)).rejects.toThrow("changed");
  // With the text that the chat read, the write is accepted although the file has been written
  // twice since, so it's the content that counts.
  await put("present.txt", "one");
  await use(write, present);
  expect(await get("present.txt")).toBe("two");
});

it("makes new files with their folders, and knows what lies outside the project", async () => {
  const write = createWrite(fileChanges, madeDocuments);
  const call = await prepare(write, { file_path: "new/deep/a.txt", content: "hi", ...about });
  expect(call.consent).toMatchObject({ action: "create", isExternal: false });
  expect(await call.run()).toEqual({ raw: "File successfully created: new/deep/a.txt" });
  expect(await get("new/deep/a.txt")).toBe("hi");

  await symlink(outside, join(project, "way-out"));
  // The three paths leave the project by "..", as an absolute path and through a link inside it.
  // The calls are just prepared, so nothing is written there.
  for (const file_path of ["../b.txt", join(outside, "b.txt"), "way-out/b.txt"])
    expect((await prepare(write, { file_path, content: "", ...about })).consent).toMatchObject({
      isExternal: true,
    });
  expect((await prepare(read, { file_path: "way-out/b.txt" })).consent).toMatchObject({ type: "directory" });
});

it("names every place outside the project that a call would reach", async () => {
  const consent = async (tool: Tool, input: object) => (await prepare(tool, { ...input, ...about })).consent;
  await mkdir(join(outside, "one"));
  await mkdir(join(outside, "two"));
  const files = [join(outside, "one/a"), join(outside, "two/b"), "inside.txt"];
  expect(await consent(read, { file_path: files[0] })).toMatchObject({ directory: files[0] });
  // The two outer files lie in different folders, so the question names the folder that holds
  // both. The file inside the project needs no consent.
  expect(await consent(read, { file_path: files })).toMatchObject({ directory: outside });

  // Stored output of tools may be read unasked, even that of another chat. A link in it that leads
  // out of the project is followed first, and the question names its real target.
  const output = join(project, ".vantre/chats/chat-x/tool-output");
  await mkdir(output, { recursive: true });
  await symlink(join(outside, "one"), join(output, "link"));
  expect(await consent(read, { file_path: join(output, "link/a") })).toMatchObject({ directory: files[0] });
  expect(await consent(read, { file_path: join(output, "1.txt") })).toBeUndefined();

  // The target doesn't exist yet, but writing through the link would create it outside, so the
  // call must count as external.
  await symlink(join(outside, "not-there-yet"), join(project, "dangling"));
  expect(
    await consent(createWrite(fileChanges, madeDocuments), { file_path: "dangling", content: "" }),
  ).toMatchObject({
    isExternal: true,
  });
});

it("doesn't wait for a pipe", async () => {
  // Opening a pipe for reading blocks until somebody writes to it, so a tool that didn't check the
  // kind of file first would hang here.
  execFileSync("mkfifo", [join(project, "pipe")]);
  await expect(use(read, { file_path: "pipe" })).rejects.toThrow("not_a_file");
  await expect(
    use(createWrite(fileChanges, madeDocuments), { file_path: "pipe", content: "", ...about }),
  ).rejects.toThrow("not a file");
});

it("changes one cell of a notebook and leaves the rest to the letter", async () => {
  // Builds the cell as text, because 1.0 and the long number would change if the notebook went
  // through JSON.parse and JSON.stringify. The comparison below would show that.
  const cell = (
    id: string,
    source: string,
    run = '"execution_count": 3,\n   "outputs": [1.0, 12345678901234567890]',
  ) => `{\n   "cell_type": "code",\n   "id": "${id}",\n   ${run},\n   "source": ${source}\n  }`;
  const notebook = (...cells: string[]) =>
    `{\n "cells": [\n  ${cells.join(",\n  ")}\n ],\n "nbformat": 4,\n "nbformat_minor": 5\n}\n`;
  await put("n.ipynb", notebook(cell("a", '["1"]'), cell("b", '["2"]')));
  const edit = createNotebookEdit(fileChanges);
  const call = await prepare(edit, { target_notebook: "n.ipynb", cell_index: 1, new_string: "x\ny" });
  expect(call.change).toBeUndefined();
  await call.run();
  // The new source is split into one string per line. The count and the outputs are cleared, since
  // they belonged to the old code.
  const changed = cell("b", '[\n    "x\\n",\n    "y"\n   ]', '"execution_count": null,\n   "outputs": []');
  expect(await get("n.ipynb")).toBe(notebook(cell("a", '["1"]'), changed));

  // After the deletion, cell "b" has index 0, so the next call inserts behind it at index 1. The
  // new cell also gets an id.
  await use(edit, { target_notebook: "n.ipynb", cell_index: 0, new_string: "", mode: "delete" });
  await use(edit, {
    target_notebook: "n.ipynb",
    cell_index: 1,
    new_string: "#",
    mode: "insert",
    cell_type: "markdown",
  });
  expect(JSON.parse(await get("n.ipynb")).cells).toMatchObject([
    { id: "b" },
    { id: expect.any(String), cell_type: "markdown", source: ["#"] },
  ]);

  // Another program has rewritten the notebook since the last edit, so the index may now mean
  // another cell, and the call is refused.
  await put("n.ipynb", notebook(cell("the user's", '["0"]'), changed));
  await expect(use(edit, { target_notebook: "n.ipynb", cell_index: 0, new_string: "" })).rejects.toThrow(
    /changed since/,
  );
});

it("lists the stored chats only when asked to, also in a project without a repository", async () => {
  await mkdir(join(project, ".vantre/chats/one"), { recursive: true });
  await put(".vantre/chats/one/chat.json", "{}");
  await put(".vantre/instructions.md", "Be brief");
  // A broad pattern leaves the stored chats out. They're listed once the path or the pattern
  // itself leads to them.
  const listed = async (path: string, pattern = "**/*") => (await use(globTool, { pattern, path })).raw;
  expect(await listed(".")).toBe(".vantre/instructions.md");
  expect(await listed(".vantre/chats")).toBe(".vantre/chats/one/chat.json");
  expect(await listed(".", ".vantre/chats/*/*")).toBe(".vantre/chats/one/chat.json");
});

it("leaves earlier versions of documents out of a search that doesn't name them", async () => {
  const folder = "Club/Earlier versions";
  await mkdir(join(project, folder), { recursive: true });
  const docx = Buffer.from(zipSync({ "word/document.xml": strToU8("<w:p><w:r><w:t>Ada</w:t></w:r></w:p>") }));
  for (const place of ["Club", folder]) {
    await put(`${place}/Members.csv`, "Ada");
    await put(`${place}/Letter.docx`, docx);
  }
  const grep = createGrep(threads);
  // Cuts each line at its first colon and sorts the rest, so that the paths from Glob and the
  // matches from Grep can be compared with the same lists.
  const find = async (tool: Tool, where: Record<string, unknown>) =>
    String((await use(tool, where)).raw)
      .split("\n")
      .map((line) => line.replace(/:.*/, ""))
      .sort();
  const [present, earlier] = ["Club", folder].map((place) => [
    `${place}/Letter.docx`,
    `${place}/Members.csv`,
  ]);
  expect(await find(globTool, { pattern: "**/*" })).toEqual(present);
  expect(await find(globTool, { pattern: "**/*.{csv,docx}" })).toEqual(present);
  // A glob that names the folder lifts the exclusion here, and a searched path does so in the last
  // line of the test. fileFilter checks both.
  expect(await find(globTool, { pattern: `${folder}/*` })).toEqual(earlier);
  expect(await find(grep, { pattern: "Ada" })).toEqual(present);
  expect(await find(grep, { pattern: "Ada", glob: "*.docx" })).toEqual(present.slice(0, 1));
  expect(await find(grep, { pattern: "Ada", path: folder })).toEqual(earlier);
});

it("searches documents as text, and says which it couldn't", async () => {
  const body = (text: string) =>
    `<w:document xmlns:w="w"><w:body><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:body></w:document>`;
  const docx = (text: string) => Buffer.from(zipSync({ "word/document.xml": strToU8(body(text)) }));
  await put("Minutes.docx", docx("Music by Ada"));
  await put("Letter.docx", docx("Dear Bob"));
  // Begins like a ZIP archive but holds nothing more. The search must name it as not searched, so
  // that a missing match isn't taken for a certain one.
  await put("broken.docx", "PK");
  await mkdir(join(project, ".vantre/artifacts"), { recursive: true });
  await put(".vantre/artifacts/Invitation.docx", docx("In the garden"));
  await put("notes.txt", "no music");
  const grep = createGrep(threads);
  // The search heeds upper and lower case, so "no music" in notes.txt is no match.
  expect((await use(grep, { pattern: "Music" })).forModel).toMatch(
    /^Minutes.docx\n1:Music by Ada\n\[Not searched: broken.docx/,
  );
  expect((await use(grep, { pattern: "garden" })).raw).toBe(
    ".vantre/artifacts/Invitation.docx:1:In the garden",
  );
  expect((await use(grep, { pattern: "dear", ignore_case: true, path: "Letter.docx" })).raw).toBe(
    "Letter.docx:1:Dear Bob",
  );
  // The glob leaves the Word files out, so the broken one isn't mentioned either.
  expect(await use(grep, { pattern: "Music", glob: "*.txt" })).toMatchObject({ forModel: "No match." });
});

it("finds and shows the text of tables that Excel saved for Windows", async () => {
  // The same table twice: here in UTF-8 with \n, and below in Windows-1252 with \r\n. A search has
  // to treat them alike.
  await put("new.csv", "Betrag (€)\nMüller;Telekom\nÖz\n");
  await put("old.csv", Buffer.from("Betrag (\x80)\r\nM\xfcller;Telekom\r\n\xd6z\r\n", "latin1"));
  const grep = createGrep(threads);
  const find = async (input: Record<string, unknown>) =>
    String((await use(grep, input)).raw)
      .split("\n")
      .sort();
  const both = ["new.csv:2:Müller;Telekom", "old.csv:2:Müller;Telekom"];
  expect(await find({ pattern: "Müller" })).toEqual(both);
  // Both patterns fit the same line, which is still listed once for each file.
  expect(await find({ pattern: ["MÜLLER", "Telekom"], ignore_case: true, glob: "*.csv" })).toEqual(both);
  expect(await find({ pattern: "^[^;]+;Telekom" })).toEqual(both);
  expect(await find({ pattern: "€|Nothing", files_only: true })).toEqual(["new.csv", "old.csv"]);
  // A hyphen behind the line number marks a neighbouring line, and a colon the match. The \r at
  // the line ends isn't shown.
  expect(await find({ pattern: "Telekom", context: 1, path: "old.csv" })).toEqual([
    "old.csv:1-Betrag (€)",
    "old.csv:2:Müller;Telekom",
    "old.csv:3-Öz",
  ]);
});

it("finds text and files, and leaves ignored ones out", async () => {
  // By default, ripgrep heeds .gitignore just inside a repository, and an empty .git folder is
  // enough to make one.
  await mkdir(join(project, ".git"));
  await put(".gitignore", "ignored.ts");
  await put("ignored.ts", "needle");
  await put("a.ts", "hay\nneedle's end\n");
  await put("b.js", "needle");
  // Makes a.ts far older than b.js. Glob lists the newest file first, so b.js comes before it
  // below.
  await utimes(join(project, "a.ts"), 1, 1);
  const grep = createGrep(threads);
  // ignored.ts fits the glob and holds the word, but has to stay out. That's why fileFilter passes
  // "*.ts" to ripgrep as a file type, since `--glob` would override .gitignore.
  expect(await use(grep, { pattern: "needle", glob: "*.ts" })).toEqual({
    raw: "a.ts:2:needle's end",
    forModel: "a.ts\n2:needle's end",
  });
  expect((await use(grep, { pattern: "needle", files_only: true, limit: 1 })).forModel).toMatch(
    /Only the first 1 lines/,
  );
  expect((await use(grep, { pattern: "nothing" })).raw).toBe("");
  await expect(use(grep, { pattern: "(" })).rejects.toThrow(/search failed.*unclosed/s);
  // One missing path fails the whole search, although a.ts exists and contains the word.
  await expect(use(grep, { pattern: "hay", path: ["a.ts", "scr"] })).rejects.toThrow("There is no scr.");
  await expect(use(globTool, { pattern: "*", path: "scr" })).rejects.toThrow("There is no scr.");
  expect((await use(globTool, { pattern: ["**/*.ts", "*.js"] })).raw).toBe("b.js\na.ts");
  await mkdir(join(project, "src/deep"), { recursive: true });
  await put("src/deep/c.ts", "needle");
  // The pattern may be relative to the project, absolute or relative to `path`. The result is
  // given relative to the project each time.
  for (const where of [
    { pattern: "src/**/*.ts" },
    { pattern: join(project, "src/**/*.ts") },
    { pattern: "deep/*.ts", path: "src" },
  ])
    expect((await use(globTool, where)).raw).toBe("src/deep/c.ts");
  // A glob with a folder in it can't be turned into a ripgrep file type, so fileFilter checks
  // these paths itself with picomatch.
  expect((await use(grep, { pattern: "needle", glob: "src/**/*.ts" })).raw).toBe("src/deep/c.ts:1:needle");
});
