/*
 * Holds eleven short turns with an agent in one chat and works out how much of each follow-up's
 * first request repeats the request sent just before it. Even turns rename values in a fresh file
 * through several scripted rounds, and odd turns ask a plain question about that file. While the
 * turns run, only the position of each turn's first request is noted. The requests themselves are
 * compared once the chat is over.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PermissionMode } from "../contract";
import { openChatWindow } from "../tests/support/chatWindow";
import type { Part } from "../tests/support/provider";
import { launchUsersBrowser } from "../tests/support/vantre";
import type { Figure } from "./figure";
import { sameBeginning } from "./longTurn";

const TURNS = 11;

/** Ten follow-ups in a chat that reads, edits and runs: how much of each the provider has in its cache. */
export async function followUps(): Promise<Figure[]> {
  const browser = await launchUsersBrowser();
  const chat = await openChatWindow(browser, { lastChosenPermissionMode: PermissionMode.EverythingYes });
  const { page, provider, project } = chat;
  try {
    const lines = Array.from({ length: 40 }, (_, line) => `export const value${line} = ${line};\n`).join("");
    // All eleven files exist before the first turn, though only those with an even number are
    // used.
    for (let turn = 0; turn < TURNS; turn++) await writeFile(join(project.path, `${turn}.ts`), lines);
    const firsts: number[] = [];
    const call = (name: string, input: Record<string, unknown>): Part => ({ call: name, input });
    const ask = async (text: string, ...rounds: Part[][]) => {
      // The count of requests so far is the index that this turn's first request will get.
      // Requests without tools are left out here and in talks alike, or the indexes wouldn't
      // match.
      firsts.push(provider.requests.filter(({ tools }) => tools.length).length);
      for (const round of rounds) provider.nextRound(...round);
      await page.getByTestId("chat-input").click();
      await page.keyboard.type(text);
      await page.keyboard.press("Enter");
      // The last part of the last round has to be text that appears nowhere else in the chat, so
      // each answer names its file.
      await page.getByText(String(rounds.at(-1)?.at(-1)), { exact: true }).waitFor();
      await page.getByTestId("stop-button").waitFor({ state: "detached" });
    };
    for (let turn = 0; turn < TURNS; turn += 2) {
      const file_path = `${turn}.ts`;
      // The space after the name keeps value1 from matching value10 as well. With "s" the old
      // string is "values ", which the file doesn't hold, so that round asks for an edit that
      // can't match.
      const edit = (line: number | string): Part =>
        call("Edit", {
          file_path,
          old_string: `value${line} `,
          new_string: `count${line} `,
          what: "Rename",
          why: "Asked",
        });
      await ask(
        `Rename the values of file ${turn}`,
        ["I'll look.", call("Read", { file_path }), call("Grep", { pattern: "value1" })],
        [edit("s")],
        ["It has another name.", edit(1), edit(2)],
        [call("Bash", { command: `cat ${file_path}`, description: "Look" })],
        [`File ${turn} is done.`],
      );
      if (turn + 1 < TURNS) await ask("Which ones?", [`The first two of file ${turn}.`]);
    }
    const talks = provider.requests
      .filter(({ tools }) => tools.length)
      .map(({ body }) =>
        JSON.stringify((body.messages as { role: string }[]).filter(({ role }) => role !== "system")),
      );
    // The first turn has no request before it, so eleven turns give ten shares. A conversation of
    // 1000 characters whose first 800 are as before gives 0.8, which counts as 80 %.
    const shares = firsts
      .slice(1)
      .map((first) => sameBeginning(talks[first], talks[first - 1]) / talks[first].length);
    return [
      {
        what: "of a follow-up's conversation is as it was in the request before",
        value: (100 * shares.reduce((sum, share) => sum + share, 0)) / shares.length,
        limit: 75,
        isLeast: true,
        unit: "%",
      },
    ];
  } finally {
    await chat.close();
    await browser.close();
  }
}
