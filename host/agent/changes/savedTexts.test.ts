/*
 * Checks that what the user saves while a command runs isn't lost when the command then writes an
 * older text over it. Each test passes `run` its steps, in which `save` is the user's write
 * through `fileChanges` and a bare `writeFile` is the script's. The merge happens when the command
 * ends, so the file is read after `run`. The tests share the variables that `beforeEach` sets
 * anew.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { needsProgram } from "../../../tests/support/programs";
import { shellIn } from "../../../tests/support/repository";
import { threadsInPlace } from "../../../tests/support/threadsInPlace";
import { writeProjectFile } from "../../disk/writeFile";
import { createFileChanges, type FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { revertAll } from "../../fileChanges/revertFile";
import { discard } from "../../sourceControl/git/discard";
import { stash } from "../../sourceControl/git/staging";
import { Windows } from "../../windows/windows";
import { openCommandChanges } from "./commandChanges";

needsProgram("git");

const CHAT = "chat";
const tellUser = vi.fn();
let folder: string;
let report: string;
let fileChanges: FileChanges;

/**
 * The table row, the first sentence and the last one lie apart, so changes to them can be merged.
 * "asks" isn't in here, only in `SENTENCE`, so the `sed` case below changes nothing but the user's
 * own words.
 */
const REPORT = `# Wind

It blows the dust away.

| Speed | Mean |
| ----- | ---- |
| below | 31.0 |

## Weekends

They are quiet.
`;
const withTable = (text: string) => text.replace("31.0", "32.4");
const SENTENCE = "They are quiet. The law asks for that.";
/**
 * Apply this only once to a text: `SENTENCE` begins with the words that are replaced, so a second
 * time would add "The law asks for that." again.
 */
const withSentence = (text: string) => text.replace("They are quiet.", SENTENCE);
const withWord = (text: string) => text.replace("dust", "fine dust");

beforeEach(async () => {
  // The mock is shared by all tests, and the last one counts its calls.
  tellUser.mockReset();
  folder = await mkdtemp(join(tmpdir(), "saved-"));
  report = join(folder, "report.md");
  await mkdir(join(folder, ".vantre"));
  await writeFile(report, REPORT);
  fileChanges = createFileChanges({
    dataDir: join(folder, ".vantre", "data"),
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: tellUser,
  });
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
});

const read = () => readFile(report, "utf8");
const save = async (text: string) => fileChanges.writeForUser(report, () => writeProjectFile(report, text));

/** Runs a command that takes as long as `steps`. Returns what the agent is told. */
async function run(
  steps: () => Promise<void>,
  command = "python3 wind.py",
  isInBackground = false,
): Promise<string> {
  const made = await openCommandChanges(join(folder, ".vantre"), tellUser, fileChanges, threadsInPlace);
  // Without a chat, the command counts as one in the background, and the steps around it that need
  // a chat are left out.
  const chatId = isInBackground ? undefined : CHAT;
  if (chatId) await fileChanges.beginCommand(chatId);
  const end = await made.beginCommand({ id: "project", folder }, command, chatId);
  await steps();
  const told = await end();
  if (chatId) await fileChanges.checkAfterCommand(chatId);
  return told;
}

it.each([
  ["", async () => {}, withSentence(REPORT)],
  [" and goes on writing", () => read().then(withWord).then(save), withWord(withSentence(REPORT))],
])(
  "keeps what the user saves%s while a script computes that then writes the same text",
  async (_, goOn, left) => {
    const told = await run(async () => {
      // The script reads before the user saves, so the text that it writes has 32.4 but lacks the
      // sentence.
      const text = await read();
      await save(withSentence(text));
      await writeFile(report, withTable(text));
      await goOn();
    });
    expect(told).toBe("");
    expect(await read()).toBe(withTable(left));
    await fileChanges.review(CHAT, listChanges);
    // Reverting takes back only the command's part: 32.4 becomes 31.0 again, while the user's
    // words stay. They must not count as the agent's change.
    await fileChanges.decide(CHAT, (chat) => revertAll(chat));
    expect(await read()).toBe(left);
  },
);

it("does so in the background too, but leaves what the user has taken back there long before the end", async () => {
  const runInBackground = (steps: () => Promise<void>) => run(steps, undefined, true);
  await runInBackground(async () => {
    await save(withSentence(REPORT));
    await writeFile(report, withTable(REPORT));
  });
  expect(await read()).toBe(withTable(withSentence(REPORT)));
  await runInBackground(async () => {
    await save(withWord(REPORT));
    await writeFile(report, REPORT);
    // A date in 1970 is far more than `JUST_NOW_MS` before the end, so this write isn't taken for
    // the command's last one, and the word "fine" stays away.
    await utimes(report, new Date(0), new Date(0));
  });
  expect(await read()).toBe(REPORT);
});

it("shows no window the text without what the user has saved", async () => {
  let shown: Promise<string> | undefined;
  await run(async () => {
    await save(withSentence(REPORT));
    await writeFile(report, withTable(REPORT));
    // This isn't awaited here, since the wait is cut short only when the command ends. Awaited
    // within the steps, it would run out first and show the text without the sentence.
    shown = fileChanges.willBeShown(report).then(read);
  });
  expect(await shown).toBe(withTable(withSentence(REPORT)));
});

it.each([
  [
    "was made of what the user has saved",
    "sed -i s/asks/calls/ *.md",
    (text: string) => text.replace("asks", "calls"),
  ],
  ["Git has put away", "git stash", () => REPORT],
])("leaves a text as it is that %s", async (_, command, write) => {
  // The second case ignores its argument and writes `REPORT`, just as a slow script could. The
  // folder is no repository, so only the command's wording tells the two apart.
  const written = write(withSentence(REPORT));
  await run(async () => {
    await save(withSentence(REPORT));
    await writeFile(report, written);
  }, command);
  expect(await read()).toBe(written);
});

it.each([
  ["discards", () => discard(folder, ["report.md"], [])],
  ["stashes", () => stash(folder, ["report.md"])],
])("brings back nothing that the user then %s in Vantre", async (_, takeBack) => {
  shellIn(folder)("git init -q; save One");
  await run(async () => {
    await save(withSentence(REPORT));
    await takeBack();
  });
  expect(await read()).toBe(REPORT);
});

it("keeps the user's version beside the text if both have changed the same line", async () => {
  // The user has 31.2 where the script writes 32.4. The script wins that row, but the sentence
  // elsewhere is still merged in.
  const mine = withSentence(REPORT).replace("31.0", "31.2");
  const told = await run(async () => {
    await save(mine);
    await writeFile(report, withTable(REPORT));
  });
  expect(await read()).toBe(withTable(withSentence(REPORT)));
  const [version] = await readdir(join(folder, "Earlier versions"));
  // The kept version is the user's whole text, including 31.2.
  expect(await readFile(join(folder, "Earlier versions", version), "utf8")).toBe(mine);
  expect(told).toContain(`written over by it: "Earlier versions/${version}"`);
  expect(tellUser).toHaveBeenCalledOnce();
});
