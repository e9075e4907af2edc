/*
 * Runs real shell commands for a chat in a temporary project and checks which file changes are put
 * down to the chat, and what taking them back leaves on disk. Most of the tests set up the user's
 * files with `sh`, let the chat work through `run`, compare `listed` with the expected paths, then
 * call `revert` and read the files again. What `sh` does counts as the user's, so it has to come
 * before `run`. The folder, the shell and the `FileChanges` are shared variables, which are made
 * anew before each test.
 */
import { mkdtemp, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { lastReplyOf } from "../../../contract";
import { runForChat } from "../../../tests/support/chatCommands";
import { needsProgram } from "../../../tests/support/programs";
import { shellIn } from "../../../tests/support/repository";
import { threadsInPlace } from "../../../tests/support/threadsInPlace";
import { writeProjectFile } from "../../disk/writeFile";
import { createFileChanges, type FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { revertAll } from "../../fileChanges/revertFile";
import { commitOwnFiles } from "../../sourceControl/commitOwnFiles";
import { Windows } from "../../windows/windows";

needsProgram("git");

const CHAT = "chat";
let folder: string;
let changes: FileChanges;
let sh: (script: string) => string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "changed-"));
  sh = shellIn(folder);
  // The data lies inside the project that the commands change, so `.gitignore` names `.vantre`,
  // and the searches in these tests leave it out.
  changes = createFileChanges({
    dataDir: join(folder, ".vantre", "data"),
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: console.error,
  });
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  // This makes no repository yet, since some tests must work without one; the others run `git
  // init` themselves.
  sh(`mkdir src; echo 'export const old = 1;' > src/old.js; echo 'import "./old.js";' > src/a.js; cp src/a.js src/b.js
    printf 'secret\\n.vantre\\n' > .gitignore; echo 1 > secret`);
});

const at = (name: string) => join(folder, name);
/**
 * `meanwhile` stands for what the user or another chat writes before the command has ended.
 */
const run = (command: string, meanwhile?: () => Promise<void>) =>
  runForChat(changes, folder, CHAT, command, meanwhile);
/**
 * Paths are made relative, with forward slashes on Windows too, and sorted, so that the order of
 * the review doesn't matter.
 */
const listed = async () => {
  const { entries } = await changes.review(CHAT, listChanges);
  return entries.map(({ filePath }) => filePath.slice(folder.length + 1).replaceAll("\\", "/")).sort();
};
const revert = (id = CHAT) => changes.decide(id, (chat) => revertAll(chat, true));
/** All files with their texts, and what Git says of them. */
const look = () =>
  sh(
    `find . -type d -not -path './.*' | sort; grep -r '' --exclude-dir=.git --exclude-dir=.vantre . | sort; [ ! -d .git ] || git status --porcelain`,
  );

const RENAME = "git mv src/old.js src/new.js";
/**
 * Changes the first "old" in each line, so `import "./old.js"` follows the rename, and the renamed
 * file's own text changes too: `const old` becomes `const new`.
 */
const FOLLOW = "sed -i 's/old/new/' src/*.js";
// A renamed file is expected under its new name alone, so `src/old.js` is missing from the first
// lists. A deleted file beside an unlike new one gives two entries, and a file that one command
// makes and the next deletes gives none.
it.each([
  { commands: [RENAME, FOLLOW], files: ["src/a.js", "src/b.js", "src/new.js"] },
  { commands: [`${RENAME} && ${FOLLOW}`], files: ["src/a.js", "src/b.js", "src/new.js"] },
  {
    commands: [`git mv src lib && sed -i 's/old/new/' lib/*.js`],
    files: ["lib/a.js", "lib/b.js", "lib/old.js"],
  },
  { commands: ["rm src/a.js; echo new > c.js; git add c.js src/a.js"], files: ["c.js", "src/a.js"] },
  {
    commands: ["mkdir -p new/inner; echo 2 | tee new/2.js > new/inner/1.js"],
    files: ["new/2.js", "new/inner/1.js"],
  },
  { commands: ["echo mine > c.js", "rm c.js; echo 2 > src/b.js"], files: ["src/b.js"] },
])("takes back whole what $commands has changed", async ({ commands, files }) => {
  // The line in `src/a.js` and the file `mine.txt` are the user's and not committed. Going back to
  // the last commit would lose the line, so `before` is taken after them.
  sh("git init -q; save One; echo '// mine' >> src/a.js; echo mine > mine.txt");
  const before = look();
  // The same commands run twice: the first round is taken back through the last reply, the second
  // through the whole chat. The second can only pass if the first has restored everything.
  for (const id of [lastReplyOf(CHAT), CHAT]) {
    for (const command of commands) await run(command);
    expect(await listed()).toEqual(files);
    await revert(id);
    expect(look()).toBe(before);
    expect(await listed()).toEqual([]);
  }
});

it("does so without a repository", async () => {
  const before = look();
  await run(`mv src/old.js src/new.js; ${FOLLOW}`);
  expect(await listed()).toEqual(["src/a.js", "src/b.js", "src/new.js"]);
  await revert();
  expect(look()).toBe(before);
});

// With `core.autocrlf`, Git stores "\n" whichever ending the file has, and writes "\r\n" when it
// checks the file out. Neither of these fits both cases, so the file's own text must come back.
it.each([["\r\n"], ["\n"]])("gives a file back its line ends %j, whatever Git makes of them", async (end) => {
  sh("git init -q; git config core.autocrlf true");
  const text = ["one", "two", ""].join(end);
  await writeFile(at("a.txt"), text);
  sh("save One 2>/dev/null");
  await run("sed -i s/one/1/ a.txt");
  expect(await listed()).toEqual(["a.txt"]);
  await revert();
  expect(await readFile(at("a.txt"), "utf8")).toBe(text);
});

it("has all of it committed automatically", async () => {
  sh("git init -q; save One; echo mine > mine.txt");
  const written: string[] = [];
  // Collects the paths that are reported as written, which `commitOwnFiles` then gets as the files
  // to commit.
  changes.followWrites({ mayWrite: async () => {}, written: ({ filePath }) => void written.push(filePath) });
  await run(`${RENAME} && ${FOLLOW}`);
  await commitOwnFiles(
    folder,
    async () => ({ written }),
    async () => undefined,
  );
  // The commit must also hold the deletion of `src/old.js`, although the review shows such a
  // rename under the new name only. `mine.txt` stays untracked.
  expect(sh("git status --porcelain; git show --name-status --format=")).toBe(
    "?? mine.txt\nM\tsrc/a.js\nM\tsrc/b.js\nA\tsrc/new.js\nD\tsrc/old.js",
  );
});

it.each([
  "sed -i s/old/new/ src/a.js; git commit -qam Two",
  "git switch -q other",
  "git stash -q",
  "git merge -q other || true",
  "git add .gitignore; echo > .gitignore",
])("takes nothing for the work of %s that it only brings", async (command) => {
  // Both branches change `src/a.js`, to 1 here and to 2 below, so the merge stops with a conflict,
  // hence its `|| true`. Neither the conflict's text nor `c.js` from the other branch may be
  // listed.
  sh(
    "git init -q; save One; git switch -qc other; echo 1 > src/a.js; echo 1 > c.js; save Two; git switch -q -",
  );
  sh("echo 2 > src/a.js; save Three; echo mine > src/b.js");
  await run(command);
  // Emptying `.gitignore` is a change by the command itself, but `secret`, which Git no longer
  // ignores after that, must not appear as a new file.
  expect(await listed()).toEqual(command.includes(".gitignore") ? [".gitignore"] : []);
});

it.each([
  "git add -f secret",
  "rm .gitignore",
  "rm -rf lib/.git",
  "mv secret lib; echo 2 > lib/new.js",
  `node -e 'fs.renameSync("secret", "public")'`,
])("never deletes a file of the user that %s has brought to Git's notice", async (command) => {
  // `lib` is a repository inside the repository. Without its `.git`, the outer one suddenly sees
  // `lib/mine.js` as untracked, as if the command had made it.
  sh("git init -q; save One; mkdir lib; cd lib; git init -q; echo mine > mine.js; save Two");
  // A file that is only some milliseconds old can't be told from one that the command makes.
  await pause(50);
  await run(command);
  await revert();
  // The file may end up as `secret` or `public`, so the error for the missing name is dropped. Its
  // text must appear once, and not be left in `lib`.
  expect(sh("cat secret public 2>/dev/null || true; cat lib/mine.js")).toBe("1\nmine");
});

it.each(["mv films old; mkdir new; mv old/* new", "mv films/3.mp4 films/1.mp4"])(
  "never deletes films that %s has moved, though they're too large to read them all before",
  async (command) => {
    // The first line tells the films apart, and `truncate` pads them to 60, 61 and 62 MB, so that
    // no two have the same size.
    sh("mkdir films; cd films; for i in 1 2 3; do echo $i > $i.mp4; truncate -s $((59 + i))M $i.mp4; done");
    await pause(50);
    await run(command);
    await revert();
    // The second command writes film 3 over film 1, and yet each first line must be found exactly
    // once. A copy that only lies in `.vantre` doesn't count.
    expect(sh("find . -name '*.mp4' -not -path './.vantre/*' -exec head -qn 1 {} + | sort")).toBe("1\n2\n3");
  },
);

it("gives back what the user hadn't committed when a command throws it away and makes a commit", async () => {
  sh("git init -q; save One; echo mine >> src/b.js; echo mine >> src/a.js");
  await run("echo 2 >> src/b.js");
  await run("git checkout -q src/b.js && git commit -qam Two");
  expect(await listed()).toEqual(["src/b.js"]);
  await revert();
  // The revert removes the chat's "2" and brings back "mine", which the checkout had thrown away
  // too. It doesn't undo the commit, so `src/a.js` no longer shows as changed.
  expect(sh("tail -n 1 src/b.js; git status --porcelain")).toBe("mine\n M src/b.js");
});

it("tells when a command throws away what the user hadn't committed, and not only the chat's own changes", async () => {
  sh("git init -q; save One; echo mine >> src/b.js");
  await run("echo 2 >> src/a.js; echo 2 >> src/b.js");
  // `src/a.js` held only the chat's own line beyond the commit, so nothing is told. In `src/b.js`,
  // the user's "mine" is lost as well.
  expect(await run("git checkout -q src/a.js")).toBe("");
  expect(await run("git checkout -q src/b.js")).toContain('written in "src/b.js" and not committed');
});

describe("photos of two cameras with some names in common", () => {
  /** All files with their texts, wherever they are. */
  const textsOf = () => sh("grep -ar '' --exclude-dir=.vantre --exclude-dir=src -h . | sort");
  // Cuts the last digit off each name, so `IMG_110.jpg` to `IMG_119.jpg` of both folders all
  // become `at IMG_11.jpg`, and each rename replaces the photo before it.
  const byMinute = `node -e 'for (const folder of ["A", "B"]) for (const name of fs.readdirSync(folder))
    fs.renameSync(folder + "/" + name, "at " + name.slice(0, -5) + ".jpg")'`;

  it.each([
    { commands: ["mv A/* . && mv B/* . && rm -r A B"], most: 290, others: 0 },
    { commands: ["mv A/* .", "mv B/* ."], most: 120, others: 0 },
    { commands: ["mv A/* . && mv B/* ."], most: 120, others: 1001 },
    { commands: [byMinute], most: 290, others: 0 },
  ])("are all kept by $commands beside $others other files", async ({ commands, most, others }) => {
    // The number is also the width to which `printf` pads, so every photo has a size of its own:
    // `IMG_110.jpg` has 112 bytes in A and 1112 in B. With 0 others, `seq` prints nothing and
    // `xargs -r` runs nothing.
    sh(`mkdir A B old
      for i in $(seq 100 ${most}); do printf "\\0A%\${i}d" > A/IMG_$i.jpg; done
      for i in $(seq 110 ${most + 10}); do printf "\\0B%1\${i}d" > B/IMG_$i.jpg; done
      seq ${others} | sed 's|^|old/|' | xargs -r touch`);
    const before = textsOf();
    let told = "";
    for (const command of commands) told += await run(command);
    expect(textsOf()).toBe(before);
    expect(told).toContain("Earlier versions/IMG_110");
    // The three cases with a single command are those with too many files: 382 photos in two of
    // them, and only 42 in the third, but beside 1001 other files.
    expect(told.includes("more than the review can take")).toBe(commands.length === 1);
  });

  it("are kept if they're too large to read, but not if they're only moved elsewhere", async () => {
    const elsewhere = await mkdtemp(join(tmpdir(), "elsewhere-"));
    onTestFinished(() => rm(elsewhere, { recursive: true, maxRetries: 10 }));
    sh(
      "mkdir A B; for i in A/1 A/2 B/2; do echo $i > $i.mp4; done; truncate -s 60M A/*; truncate -s 61M B/*; touch A/list",
    );
    // Only `A/2.mp4` is lost, when `B/2.mp4` is moved over it. `A/1.mp4` leaves the project but
    // still exists, so it needs no copy, and the last check finds none.
    expect(await run(`mv A/1.mp4 ${elsewhere}; mv A/list A/2.mp4 .; mv B/2.mp4 .`)).toMatch(
      /kept as "A\/Earlier versions\/2 [^,]*\.mp4"\./,
    );
    expect(sh("head -qn 1 A/*/*")).toBe("A/2");
  });
});

it("leaves what the user has put away to them when a command brings it back", async () => {
  sh("git init -q; save One; echo mine > src/b.js; git stash -q");
  await run("git stash pop -q");
  expect(await listed()).toEqual([]);
});

it("keeps the user's own letters beside them, unless Git has them", async () => {
  sh("git init -q; echo 1 > known.docx; save One; echo mine > notes.md; echo mine > letter.docx");
  await utimes(at("letter.docx"), new Date(0), new Date(0));
  const versions = /^\[.* kept as "(Earlier versions\/letter [^"]+)"\./;
  // If the message doesn't match, `first` is empty, and reading the folder itself as a file then
  // fails the test.
  const [, first = ""] =
    versions.exec(await run("for name in known.docx notes.md letter.docx; do echo 2 > $name; done")) ?? [];
  expect(await readFile(at(first), "utf8")).toBe("mine\n");
  const [, second = ""] = versions.exec(await run("echo 3 > letter.docx")) ?? [];
  // The second command writes over the first one's text, so the version kept now is "2".
  expect(await readFile(at(second), "utf8")).toBe("2\n");
});

it("takes back what installing packages has changed, also if Git doesn't ignore them yet", async () => {
  sh("git init -q; save One");
  const before = look();
  // The 5000 names have 240 digits each, so a list of them takes more than a megabyte.
  await run("echo 2 > src/a.js; mkdir node_modules; cd node_modules; seq -f %0240.0f 5000 | xargs touch");
  expect(await listed()).toEqual(["src/a.js"]);
  await revert();
  // The revert leaves the packages there, so they're removed by hand before the comparison.
  sh("rm -r node_modules");
  expect(look()).toBe(before);
});

it("leaves out a download that would take long to read, and what SQLite keeps beside an open database", async () => {
  sh("git init -q; save One");
  await run("truncate -s 101M film.mp4; echo 2 | tee shop.db-wal > src/a.js");
  expect(await listed()).toEqual(["src/a.js"]);
});

it("takes back its own work also where the user has saved a line in Vantre before it has ended", async () => {
  sh("git init -q; save One; echo '// mine' >> src/b.js");
  await run(FOLLOW, async () => {
    for (const name of ["src/a.js", "src/b.js"]) {
      const text = `${await readFile(at(name), "utf8")}// more\n`;
      await changes.writeForUser(at(name), () => writeProjectFile(at(name), text));
    }
  });
  // The command's `sed` changes `src/old.js` too, so it's listed although the user hasn't saved
  // it.
  expect(await listed()).toEqual(["src/a.js", "src/b.js", "src/old.js"]);
  await revert();
  expect(sh("cat src/a.js src/b.js")).toBe(
    'import "./old.js";\n// more\nimport "./old.js";\n// mine\n// more',
  );
});

it("takes back only its own work if it writes over what the user has saved in Vantre meanwhile", async () => {
  for (const name of ["src/a.js", "src/new.js"])
    await run("echo 2 > src/b.js", async () => {
      await changes.writeForUser(at(name), () => writeProjectFile(at(name), "mine\n"));
      // This write goes past `changes`, so it counts as the command's. Taking it back must lead to
      // the text that the user saved, not to the one before, and must not delete `src/new.js`,
      // which didn't exist at the start.
      await writeFile(at(name), "by the command\n");
    });
  await changes.decide(CHAT, (chat) => revertAll(chat));
  for (const name of ["src/a.js", "src/new.js"]) expect(await readFile(at(name), "utf8")).toBe("mine\n");
});

it("leaves out what the user or another command has written meanwhile", async () => {
  sh("git init -q; save One");
  await run("echo 2 > src/a.js", async () => {
    await changes.writeForUser(at("src/b.js"), () => writeProjectFile(at("src/b.js"), "mine\n"));
    await runForChat(changes, folder, "other", "echo 3 > src/old.js");
  });
  expect(await listed()).toEqual(["src/a.js"]);
});
