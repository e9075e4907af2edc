/*
 * Plays a series of saves on a real file and compares the versions kept beside it, and the number
 * of notices, with what each row expects. As in real use, `keepLostText` runs before each write,
 * while the file still holds the previous text. The sample letters are longer than 200 characters,
 * since shorter texts are never kept.
 */
import { mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { createLostTexts } from "./keepLostText";

const letter = (to: string, lines: number[]) =>
  lines.map((line) => `${to} gets line ${line} of this long letter, dear ${to}.\n`).join("");
const LINES = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];
const [ada, ben] = ["Ada", "Ben"].map((to) => letter(to, LINES));
const rest = letter("Ada", LINES.slice(4));
const toBen = (lines: number) => letter("Ben", LINES.slice(0, lines)) + letter("Ada", LINES.slice(lines));

// `told` can be less than the number of kept texts, since only the loss of the text just before
// the save is told. In the fourth row, "j" loses both `ada` and `rest`, but only `rest` stood
// there before. In the third, eight of Ben's lines remain at the last step, so only `ada` from the
// beginning is lost, without a notice.
it.each<[does: string, saves: string[], kept: string[], told: number]>([
  ["empties it", [ada, ""], [ada], 1],
  ["replaces it by one of the same length, and goes on in that", [ada, ben, `${ben}Yours`], [ada], 1],
  ["writes it over bit by bit", [ada, toBen(3), toBen(6), toBen(8), ben], [ada], 0],
  ["deletes a part, and then the rest", [ada, rest, "j"], [ada, rest], 1],
  ["goes on and then slips", [ada, ada + ben, "j"], [ada, ada + ben], 1],
  ["puts its lines in another order", [ada, letter("Ada", LINES.toReversed())], [], 0],
  ["writes and shortens", [ada, `Hello\n${ada}`, letter("Ada", [2, 4, 6, 7, 8, 9])], [], 0],
  ["deletes a few words", ["Milk and tea", ""], [], 0],
])("keeps what is lost of a text when the user %s", async (_does, saves, kept, told) => {
  const folder = await mkdtemp(join(tmpdir(), "lost-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10, force: true }));
  const path = join(folder, "letter.txt");
  const notices: string[] = [];
  const keepLostText = createLostTexts((notice) => notices.push(notice));
  for (const [index, text] of saves.entries()) {
    if (index > 0) await keepLostText(path, saves[index - 1], text);
    await writeFile(path, text);
    // Sets the file's time to `index` seconds, so that successive texts have different times when
    // `keepLostText` reads them.
    await utimes(path, index, index);
  }
  const versions = await readdir(join(folder, "Earlier versions")).catch(() => []);
  const texts = versions.sort().map((name) => readFile(join(folder, "Earlier versions", name), "utf8"));
  expect(await Promise.all(texts)).toEqual(kept);
  expect(notices).toHaveLength(told);
});
