/*
 * Sends file requests from a socket client to one testbed server and checks the replies, the
 * pushed events and the disk itself. The setup fills a project folder inside the testbed's
 * project, and the tests share that folder, the client and the events it has collected so far.
 * Their order matters: the first test opens the project that later ones watch, and files such as
 * run.sh are written in one test and used in others. Since events pile up over the whole run,
 * checks look at the tail of the list, at a count taken earlier or at one path.
 */
import { chmod, mkdir, readdir, readFile, rename, symlink, unlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { FileTreeNode, SavedMedia } from "../contract";
import { connectClient, type SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
let project: string;
let client: SocketClient;

const at = (name: string) => join(project, name);
const write = async (name: string, content: string | Buffer = "") => {
  await mkdir(dirname(at(name)), { recursive: true });
  await writeFile(at(name), content);
};

beforeAll(async () => {
  // Both folders lie in the testbed's own data folder, which lets the tests look into the trash at
  // xdg/Trash and rename a file into another project under studio.
  testbed = await openTestbed({
    env: (dataDir) => ({ XDG_DATA_HOME: join(dataDir, "xdg"), VANTRE_STUDIO_ROOT: join(dataDir, "studio") }),
  });
  client = testbed.client;
  // The space in the name is deliberate cover for encoding: the trash test expects it back as
  // "the%20project". The folder itself comes into being with the first write, which makes missing
  // parents.
  project = join(testbed.project.path, "the project");
  await write("src/main.ts", "export const answer = 42;\n");
  await write("src/Ünï cödé.txt", "text");
  await write(".gitignore", "dist\n");
  await write("dist/bundle.js", "answer");
});
afterAll(() => testbed.close());

/**
 * Flattens a tree with parents before their children. The extra 1 cuts the slash after the
 * project's path, so "<project>/src/main.ts" becomes "src/main.ts". Paths must lie under the
 * project, or the cut falls in the wrong place.
 */
const names = (nodes: FileTreeNode[]): string[] =>
  nodes.flatMap(({ path, children }) => [path.slice(project.length + 1), ...names(children)]);
/**
 * Gives the changes told to the shared client since it connected, oldest first, as "type path".
 * Nothing is dropped between tests.
 */
const changes = () =>
  client.events("file-change").map(({ type, path }) => `${type} ${path.slice(project.length + 1)}`);

it("opens a project and tells what changes in it", async () => {
  // Opening the folder that is already open has to succeed as well, so the request is made twice.
  await client.request("set-project-dir", project);
  await client.request("set-project-dir", project);
  const tree = await client.request("read-directory", project);
  expect(names(tree)).toEqual([".gitignore", "dist", "src", "src/main.ts", "src/Ünï cödé.txt"]);
  // Index 1 is dist in the order checked above. An ignored folder is listed without its children,
  // though bundle.js is on the disk; asking for that folder itself does list them.
  expect(tree[1]).toMatchObject({ isIgnored: true, children: [] });
  expect(await client.request("read-directory", at("dist"))).toMatchObject([{ name: "bundle.js" }]);

  // The file's own event has to arrive before the rename. Otherwise it could mix with the four
  // changes that are expected at the end of the list.
  await write("new/deep/file.txt", "1");
  await vi.waitFor(() => expect(changes()).toContain("addFile new/deep/file.txt"));
  await rename(at("new"), at("old"));
  // A renamed folder is told as one deletion of its old top and one addition for each thing at the
  // new place, parents first.
  await vi.waitFor(() =>
    expect(changes().slice(-4)).toEqual([
      "delete new",
      "addDir old",
      "addDir old/deep",
      "addFile old/deep/file.txt",
    ]),
  );

  // This message has no reply to wait for; the tree comes back as an event. Until the first one
  // arrives there is no last event, hence the empty list.
  client.send("force-refresh-tree", { path: project });
  await vi.waitFor(() =>
    expect(names(client.events("refreshed-tree").at(-1) ?? [])).toContain("old/deep/file.txt"),
  );
});

it("says what is wrong with a folder that can't be opened, and keeps the project", async () => {
  await expect(client.request("set-project-dir", at("nowhere"))).rejects.toThrow("ENOENT");
  await expect(client.request("set-project-dir", at("src/main.ts"))).rejects.toThrow("ENOTDIR");
  await expect(client.request("read-directory", at("nowhere"))).rejects.toThrow("ENOENT");
  // An event for a new file shows that the three failures above have left the project open and
  // watched.
  await write("still.txt");
  await vi.waitFor(() => expect(changes()).toContain("addFile still.txt"));
});

it("shows everything in a project, even if another open project ignores its folder", async () => {
  // The inner folder looks like a repository of its own, inside dist, which the outer project
  // ignores. Its tree must still be complete, apart from .git. The expected paths begin with
  // dist/own because names cuts off the outer project's path.
  await write("dist/own/.git/HEAD");
  await write("dist/own/src/a.ts");
  const other = await connectClient(testbed.vantre.address);
  await other.request("set-project-dir", at("dist/own"));
  const tree = await other.request("read-directory", at("dist/own"));
  expect(names(tree)).toEqual(["dist/own/src", "dist/own/src/a.ts"]);
  other.close();
});

it("refuses a second folder while one is opening", async () => {
  const other = await connectClient(testbed.vantre.address);
  // Not awaited, so that the next request arrives while this one is still at work. It is awaited
  // further down, before the connection closes, and has to succeed in spite of the refused one.
  const opening = other.request("set-project-dir", testbed.project.path);
  await expect(other.request("set-project-dir", project)).rejects.toThrow(
    "[VANTRE_PROJECT_OPEN:PROJECT_OPEN_BUSY]",
  );
  await opening;
  other.close();
});

it("reads and writes files as they are", async () => {
  const read = (name: string) => client.request("read-file-content", at(name));
  // A missing file is an answer, null, while a folder in place of a file is an error.
  expect(await read("missing")).toBeNull();
  await expect(read("src")).rejects.toThrow("EISDIR");
  await write("run.sh", "old");
  await chmod(at("run.sh"), 0o755);
  // The byte order mark and the CRLF must reach the disk unchanged. The text makes six bytes, EF
  // BB BF 61 0D 0A, which the data URL below shows as 77u/ and YQ0K.
  expect(await client.request("write-file-content", at("run.sh"), "\ufeffa\r\n")).toBe(true);
  expect(await readFile(at("run.sh"))).toEqual(Buffer.from("\ufeffa\r\n"));
  // Missing parent folders are made on the way. Writing null afterwards removes the file, so that
  // reading it gives null as for one that never existed.
  await client.request("write-file-content", at("x/y/z"), "deep");
  await client.request("write-file-content", at("x/y/z"), null);
  expect(await read("x/y/z")).toBeNull();
  expect(await client.request("get-file-size", at("missing"))).toBeNull();
  // Comparing with Date.now() also fixes the unit: milliseconds, not seconds.
  expect(await client.request("get-file-last-modified", at("run.sh"))).toBeGreaterThan(Date.now() - 60_000);
  expect(await client.request("read-file-as-data-url", at("run.sh"))).toMatch(
    /^data:text\/plain;base64,77u\/YQ0K$/,
  );
  await expect(client.request("read-file-as-data-url", at("missing"))).rejects.toThrow("ENOENT");
});

// Each row gives the place of the open file and the place it is renamed to. The new place is a
// function because this table is built before beforeAll has set project and testbed.
it.each([
  ["the project's tree", "open/notes", () => at("open/deep/notes")],
  ["an ignored folder", "dist/notes", () => at("dist/plan")],
  ["the folder of agents", ".vantre/artifacts/notes", () => at("reports/notes")],
  ["a visible folder", "letters/notes", () => at(".vantre/artifacts/letters/notes")],
  ["a project", "letters/note", () => join(testbed.dataDir, "studio/another project/note")],
])(
  "tells which open file in %s another program has renamed, not which it replaced or deleted",
  async (_, name, newPlace) => {
    const renamed = newPlace();
    // The space before the name matters: "addFile .vantre/artifacts/letters/notes" ends with
    // "letters/notes" too, but it is a different file and must not count.
    const told = () => changes().filter((change) => change.endsWith(` ${name}`)).length;
    // Makes a change and waits until the client has heard more about the open file than before.
    // That keeps the steps apart; done at once, they could reach the watcher as a single change.
    const afterNews = async (change: () => Promise<unknown>) => {
      const before = told();
      await change();
      await vi.waitFor(() => expect(told()).toBeGreaterThan(before));
    };
    // Saves as many editors do, by writing a neighbour and renaming it over the file. The path
    // stays while the file behind it becomes another, which must not be told as a rename of the
    // open file.
    const replace = async () => {
      await write(`${name}.new`, "new");
      await rename(at(`${name}.new`), at(name));
    };
    // A rename doesn't create folders, so the target's parent has to exist beforehand.
    await mkdir(dirname(renamed), { recursive: true });
    await afterNews(async () => {
      await write(name, "old");
      await client.request("watch-file", at(name));
    });
    await afterNews(replace);
    await afterNews(async () => {
      await unlink(at(name));
      // The system gives this file the inode number of the deleted one.
      await write(`${name}.other`);
    });
    await afterNews(replace);
    // After the deletion and the second replacement, this is the one step that really moves the
    // open file elsewhere.
    await rename(at(name), renamed);
    // An event carries a list of renames, hence the flat. Filtering by the old path leaves out
    // what earlier rows have caused.
    const places = () =>
      client
        .events("fcs:renamed")
        .flat()
        .flatMap(({ oldPath, newPath }) => (oldPath === at(name) ? newPath : []));
    // The set allows the same rename to be told more than once, but no other place: neither the
    // ".new" file nor the ".other" one that took over the inode number may turn up.
    await vi.waitFor(() => expect(new Set(places())).toEqual(new Set([renamed])));
    await Promise.all([unlink(renamed), unlink(at(`${name}.other`))]);
  },
);

it("leaves a file alone that somebody else changed after the user's text was compared with it", async () => {
  // The last argument is the text that the user's version was compared with. Null stands for
  // "there was no file", so the first save below creates it and the same null is refused once the
  // file exists.
  const save = (text: string, before: string | null) =>
    client.request("write-file-content", at("shared.txt"), text, before);
  // One mark and five times 23 characters, 116 in all. The mark belongs to the text that is
  // compared, so the last save passes with exactly this string.
  const marked = `\ufeff${"with a byte order mark ".repeat(5)}`;
  expect(await save(marked, null)).toBe(true);
  await expect(save("mine", null)).rejects.toThrow("shared.txt has changed meanwhile.");
  await expect(save("mine", "older")).rejects.toThrow("shared.txt has changed meanwhile.");
  expect(await readFile(at("shared.txt"), "utf8")).toBe(marked);
  expect(await save("mine", marked)).toBe(true);
});

it("says when a saved text can't keep its encoding", async () => {
  // In Latin-1, ö and ß are the single bytes F6 and DF, which don't form valid UTF-8 here. The
  // server therefore has to recognise an older encoding.
  await write("list.csv", Buffer.from("Gr\xf6\xdfe", "latin1"));
  const save = (text: string) => client.request("write-file-content", at("list.csv"), text);
  const told = () => client.events("host:notice").filter(({ text }) => text.startsWith("list.csv"));
  // The dash and the euro sign are missing from Latin-1 but exist in Windows-1252, so this text
  // still fits into one byte per character and no notice is due.
  await save("Größe – 5 €");
  expect(told()).toEqual([]);
  // Ł and ź have no place in Windows-1252, so the file has to change to UTF-8. Two such saves
  // follow each other, yet exactly one notice is expected.
  await save("Größe, Łódź");
  await save("Größe, Łódź, Kraków");
  await vi.waitFor(() => expect(told()).toMatchObject([{ text: expect.stringContaining("UTF-8") }]));
});

it("never writes over anything when it creates or renames, and deletes to the trash", async () => {
  const { request } = client;
  expect(await request("createFile", at("a.txt"), "a")).toBe(true);
  // A name that is taken gives false instead of an error, and the file keeps its content: "a" is
  // found in the trash below.
  expect(await request("createFile", at("a.txt"))).toBe(false);
  expect(await request("createFolder", at("box"))).toBe(true);
  expect(await request("createFolder", at("box"))).toBe(false);
  expect(await request("renameNode", at("a.txt"), at("run.sh"))).toBe(false);
  expect(await request("renameNode", at("a.txt"), at("no/where.txt"))).toBe(false);
  // Renaming to the same path succeeds, though strictly the target exists. A check for existing
  // targets has to let this case through.
  expect(await request("renameNode", at("a.txt"), at("a.txt"))).toBe(true);
  expect(await request("renameNode", at("a.txt"), at("box/a.txt"))).toBe(true);
  const check = (name: string) => request("validateNodeName", name, false, project);
  // The answers come in the order of the names: null for one that can be used, otherwise the
  // reason to show to the user.
  expect(await Promise.all(["b.txt", " ", "..", "a/b", "run.sh"].map(check))).toEqual([
    null,
    "Name cannot be empty",
    "Name is reserved by the system",
    "Name contains invalid characters",
    "File already exists",
  ]);
  // The link points to a folder, but only the link may go. The count of two entries in src below
  // shows that its target was not emptied.
  await symlink(at("src"), at("link"));
  expect(await request("deleteFile", at("link"))).toBe(true);
  expect(await request("deleteFolder", at("box"))).toBe(true);
  // The folder is already gone, and deleting it again still counts as done.
  expect(await request("deleteFolder", at("box"))).toBe(true);
  expect(await readdir(at("src"))).toHaveLength(2);
  // The folder moves as a whole, with the file renamed into it earlier. Its info file keeps the
  // old path percent-encoded, as the trash needs it for restoring.
  expect(await readFile(join(testbed.dataDir, "xdg/Trash/files/box/a.txt"), "utf8")).toBe("a");
  expect(await readFile(join(testbed.dataDir, "xdg/Trash/info/box.trashinfo"), "utf8")).toContain(
    "the%20project/box\n",
  );

  const trash = join(testbed.dataDir, "xdg/Trash");
  await rename(trash, `${trash} kept`);
  // A link to nowhere stands in for a trash that can't be reached. Deleting must then fail and
  // leave run.sh in place, rather than remove it for good.
  await symlink(`${trash} on a disk that is away`, trash);
  await expect(request("deleteFile", at("run.sh"))).rejects.toThrow("ENOENT");
  expect(await readdir(project)).toContain("run.sh");
  await unlink(trash);
});

it("counts tokens with sums for folders and one word at the end", async () => {
  // Counts the rounds finished since the start of the run, so the expected number grows from 1 to
  // 3 within this test.
  const completed = () => client.events("token-count-complete").length;
  await client.request("load-project-token-counts");
  await vi.waitFor(() => expect(completed()).toBe(1));
  const counts = await client.request("get-directory-token-counts", project);
  const file = await client.request("get-token-count", at("src/main.ts"));
  expect(counts[at("src/main.ts")]).toBe(file);
  // At this point src holds exactly two files, so the folder's count must be their sum. A file
  // added to src by an earlier test would break this.
  expect(counts[at("src")]).toBe(file + (counts[at("src/Ünï cödé.txt")] ?? 0));
  expect(counts[project]).toBeGreaterThan(counts[at("src")] ?? 0);
  expect(Object.keys(counts).some((path) => path.includes("dist"))).toBe(false);

  // A window that is loaded anew gets them all, though nothing has to be counted.
  const updates = () => client.events("token-count-update");
  // Remembers how many updates there were, so that the check below can't be met by those of the
  // first load.
  const known = updates().length;
  await client.request("load-project-token-counts");
  await vi.waitFor(() =>
    expect(updates().slice(known)).toContainEqual({
      tokenCounts: expect.objectContaining({ [at("src/main.ts")]: file }),
      progress: 1,
    }),
  );
  await vi.waitFor(() => expect(completed()).toBe(2));

  await write("src/main.ts", "export const answer = 42; // and a good deal more to read\n");
  await vi.waitFor(() => {
    // An update needn't contain all paths, so the last one that mentions this file is looked up.
    // The same update must carry the new sum for the project too, or folders would lag behind
    // their files.
    const latest = updates().findLast(({ tokenCounts }) => at("src/main.ts") in tokenCounts);
    expect(latest?.progress).toBe(1);
    expect(latest?.tokenCounts[at("src/main.ts")]).toBeGreaterThan(file);
    expect(latest?.tokenCounts[project]).toBeGreaterThan(counts[project] ?? 0);
  });
  await client.request("refresh-token-counts");
  await vi.waitFor(() => expect(completed()).toBe(3));
  await client.request("stop-token-counting");
});

it("finds text and names, colours code and reads documents in threads of their own", async () => {
  await write("src/find me.c", "int needle;\n");
  const hits = await client.request("search-project-text", project, "NEEDLE", false);
  expect(hits).toEqual([{ file: at("src/find me.c"), line: 1, content: "int needle;" }]);
  expect(await client.request("search-file-names", project, "find me", false)).toMatchObject([{ line: 0 }]);
  // The broken pattern must come back as an error with its reason, not as an empty list of hits.
  await expect(client.request("search-project-regex", project, "(", false)).rejects.toThrow("unclosed");
  const html = await client.request("highlight-syntax", ["int needle;"], "c");
  expect(html).toEqual([expect.stringContaining('<span class="token keyword">int</span>')]);
  const read = await client.request("attachment:extract", {
    data: new TextEncoder().encode("a,b"),
    ext: "csv",
    fileName: "t.csv",
    save: { projectPath: project, chatId: "chat-1" },
  });
  expect(read).toMatchObject({ ok: true, text: "a,b", textChars: 3, saved: { textRef: expect.any(String) } });
});

it("answers a request for a folder with what the window's picker gives", async () => {
  // Stays pending until the window has picked. The requestId in the event ties that pick to this
  // request.
  const picked = client.request("open-folder-dialog");
  await vi.waitFor(() => expect(client.events("folder-picker:open")).toHaveLength(1));
  const { requestId } = client.events("folder-picker:open")[0] as { requestId: string };
  const listing = await client.request("folder-picker:list", project);
  expect(listing).toMatchObject({ path: project, parent: testbed.project.path });
  // The check with "in" separates a listing from a failure, which has a reason instead. For a
  // failure the value is false, and the expectation doesn't hold.
  expect("folders" in listing && listing.folders.map(({ name }) => name)).toEqual(
    expect.arrayContaining(["dist", "src"]),
  );
  expect(await client.request("folder-picker:list", at("nowhere"))).toMatchObject({ reason: "missing" });
  client.send("folder-picker:picked", { requestId, path: at("src") });
  expect(await picked).toBe(at("src"));

  const left = await connectClient(testbed.vantre.address);
  // The handler is attached before the connection closes, so the rejection is caught. A request
  // that is open at that moment must end with an error instead of waiting for ever.
  const unanswered = left.request("open-folder-dialog").catch((error: Error) => error.message);
  left.close();
  expect(await unanswered).toContain("closed");
});

it("keeps media in the chat's own folder, whatever they are called", async () => {
  const save = async (name: string) =>
    (await client.request(
      "media:saveBuffer",
      project,
      "chat-1",
      new Uint8Array([1, 2]),
      name,
      "video/mp4",
    )) as SavedMedia;
  // A Mac's screenshots have such a space in their names, which no model repeats.
  const [first, second] = [await save("../../ev il.mp4"), await save("../../ev\u202fil.mp4")];
  // The path in front is cut away, so "../../" can't lead out of the media folder, and the narrow
  // no-break space U+202F becomes a plain one.
  expect(first).toMatchObject({ name: "ev il.mp4", fileSize: 2, fileType: "video/mp4" });
  for (const { mediaRef } of [first, second]) expect(mediaRef).toMatch(/^[\da-f-]+-ev il\.mp4$/);
  // Both files end up with the same name, and the prefix of the reference keeps them apart.
  expect(second.mediaRef).not.toBe(first.mediaRef);
  const media = at(".vantre/chats/chat-chat-1/media");
  expect(await readdir(media)).toEqual(expect.arrayContaining([first.mediaRef, second.mediaRef]));
  // Compares content, not references: both files hold the bytes 1 and 2.
  expect(await client.request("media:isSame", project, "chat-1", first.mediaRef, second.mediaRef)).toBe(true);
  const message = { id: "message", draft: { text: "Look", attachments: [first] }, modifiedAt: 1 };
  // The waiting message has the first file attached, so the deletion that follows must leave it.
  // "AQI=" is the two bytes 1 and 2 in Base64.
  await client.request("unsent:send", "chat-1", message);
  await client.request("media:delete", project, "chat-1", first.mediaRef);
  expect(await client.request("media:readBase64", project, "chat-1", first.mediaRef)).toBe("AQI=");
  // Without a draft nothing refers to the file any more, and now the same request removes it.
  // Repeating it is harmless, but a reference with a path in it is refused.
  await client.request("unsent:write", "chat-1", { ...message, draft: null });
  await client.request("media:delete", project, "chat-1", first.mediaRef);
  expect(await readdir(media)).not.toContain(first.mediaRef);
  await client.request("media:delete", project, "chat-1", first.mediaRef);
  await expect(client.request("media:delete", project, "chat-1", "../x")).rejects.toThrow();

  const extract = (sourcePath: string) =>
    client.request("attachment:extract", {
      sourcePath,
      ext: "docx",
      fileName: "Report.docx",
      save: { projectPath: project, chatId: "chat-1" },
    });
  // A shell script is no Word document. The failure comes as an answer, not a rejection, and names
  // the file as the user knows it, not by its path.
  expect(await extract(at("run.sh"))).toMatchObject({
    ok: false,
    message: expect.stringContaining("Report.docx"),
  });
});

it("tells the truth where the system can't open or copy", async () => {
  const answers = await Promise.all([
    client.request("os:open-path", at("run.sh")),
    client.request("os:copy-to-clipboard", at("run.sh")),
  ]);
  // Whether opening and copying work depends on the machine, so both outcomes pass. A failure has
  // to bring its message as text.
  for (const answer of answers) expect(answer.ok ? "" : answer.error).toBeTypeOf("string");
});
