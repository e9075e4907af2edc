/*
 * Writes a branching chat through `HistoryFile`, damages some of its lines, and reads the result
 * with a new `HistoryFile`. `PARENTS` is both the plan for the chat and the measure for what comes
 * back: a message must keep its parent and its own text, or be marked as damaged. The cases in the
 * first test name the lost messages, while the second test tries the lines of a forked chat singly
 * and in pairs.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { ChatMessage } from "../../../contract";
import { appendNode } from "./appendNode";
import { HistoryFile } from "./historyFile";
import { changeBetweenHistories, EMPTY_HISTORY, type HistoryContent } from "./historyState";
import { pathTo } from "./lineage";
import { toStoredChange } from "./storedChange";
import { StoredMessage } from "./storedMessage";
import { message } from "./testTree";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "salvage-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10, force: true }));

/** Each message with its parent. u3 is another version of the question u2, and u5 is another first question. */
const PARENTS: Record<string, string | null> = {
  ...{ u1: null, a1: "u1", u2: "a1", a2: "u2", u3: "a1", a3: "u3", a4: "u3" },
  ...{ u5: null, a5: "u5", u6: "a3", a6: "u6" },
};
const SHOWN = ["u1", "a1", "u3", "a3", "u6", "a6"];

/**
 * Returns the lines of a chat's file. Each reply is added by one line, and gets its text by the next. A forked chat's
 * file begins with whole messages.
 */
async function linesOfChat(isForked: boolean): Promise<string[]> {
  const path = join(folder, "history.jsonl");
  const file = new HistoryFile(path, () => {});
  let now = EMPTY_HISTORY;
  // `now` moves on only after the line is written, so each stored change is the difference from
  // the state before it.
  const edit = async (next: HistoryContent) => {
    const after = { ...next, revision: now.revision + 1 };
    await file.add(after, toStoredChange(now, after, changeBetweenHistories(now, after)));
    now = after;
  };
  for (const [id, parent] of Object.entries(PARENTS)) {
    // At this point u1, a1, u2 and a2 exist. They become a head, four places and four message
    // lines; what follows is stored as changes.
    if (id === "u3" && isForked) await (await file.prepareRewrite(now)).takePlace();
    // u5 and a5 were added just before, so the path has to return to a3 before u6 can follow it.
    // This edit is the line that the cases call `show`.
    if (id === "u6") await edit({ ...now, activeBranchPath: pathTo(now.messages, "a3") });
    await edit(appendNode(now, { message: message(id, parent) }) as HistoryContent);
    // The text carries the message's own id, which later reveals text that has ended up in the
    // wrong message.
    const withText = ({ message }: StoredMessage) => {
      const responseContent = [{ type: "raw_text", content: `<${id}>` }];
      return StoredMessage.of({
        ...message,
        messageData: { ...message.messageData, responseContent },
      } as ChatMessage);
    };
    if (id.startsWith("a"))
      await edit({ ...now, messages: now.messages.map((one) => (one.id === id ? withText(one) : one)) });
  }
  return (await readFile(path, "utf8")).split("\n").slice(0, -1);
}

/**
 * Only the opening brace is lost: the line no longer parses, but its ids and text can still be
 * found.
 */
const asHit = (line: string) => `?${line.slice(1)}`;
/** The line end is damaged, so the line runs into the next one. */
const asJoined = (line: string) => `${line}\u0001`;
/**
 * Nothing readable remains, but the length and the line end do.
 */
const asGone = (line: string) => "#".repeat(line.length);

async function readDamaged(lines: string[], damaged: number[], damage: (line: string) => string) {
  const path = join(folder, "damaged.jsonl");
  const stored = lines.map((line, index) => (damaged.includes(index) ? damage(line) : line));
  await writeFile(path, `${stored.join("\n")}\n`.replaceAll("\u0001\n", "\u0001"));
  return new HistoryFile(path, () => {}).read();
}

it.each([
  ["an edited message", ["u3"]],
  ["an edited message and its answer", ["u3", "a3"]],
  ["one of several answers", ["a4"]],
  ["a message with several answers, and the next question", ["u3", "u6"]],
  ["the first message of another beginning", ["u5"]],
  ["what showed the other branch again", ["show"]],
  ["what showed it again, and an answer there", ["show", "a3"]],
])("leaves each message in its branch when %s is damaged", async (_what, lost) => {
  // The unforked chat has to come first, while no file exists. The second chat finds that file and
  // replaces it, and its rewrite before u3 leaves the same lines as in an empty folder.
  for (const isForked of [false, true]) {
    const lines = await linesOfChat(isForked);
    const lineOf = (id: string): number =>
      id === "show" ? lineOf("u6") - 1 : lines.findIndex((line) => line.includes(`"added":[{"id":"${id}"`));
    // One lost line can be restored from the others. Several lost lines must be partly readable.
    for (const damage of lost.length === 1 ? [asHit, asGone] : [asHit]) {
      const { messages, activeBranchPath } = await readDamaged(lines, lost.map(lineOf), damage);
      expect(activeBranchPath).toEqual(SHOWN);
      const sound = Object.keys(PARENTS).filter((id) => !lost.includes(id));
      expect(messages.map(({ id }) => id)).toEqual(expect.arrayContaining(sound));
      for (const { id, parent_id, message } of messages) {
        // An id outside `PARENTS` can only belong to a substitute, so it must be marked as damaged
        // too.
        const isLost = lost.includes(id) || !(id in PARENTS);
        expect(JSON.stringify(message).includes("was damaged")).toBe(isLost);
        if (id in PARENTS) expect(parent_id).toBe(PARENTS[id]);
      }
    }
  }
});

it("brings no message and no text into another branch, whichever line or two are damaged", async () => {
  const mixed: string[] = [];
  const lines = await linesOfChat(true);
  for (let first = 0; first < lines.length; first++)
    for (let second = first; second < lines.length; second++) {
      // The same index twice means one line that runs into the next; for the last line, it means a
      // missing line end.
      const { messages, activeBranchPath } = await readDamaged(
        lines,
        [first, second],
        first === second ? asJoined : asGone,
      );
      const place = `${first}, ${second}: `;
      const ancestors = (id?: string | null): string[] => (id ? [...ancestors(PARENTS[id]), id] : []);
      const shown = activeBranchPath.filter((id) => id in PARENTS);
      // Gaps in the path are accepted, but each known id must be an ancestor of the last one.
      // After a6, for example, u2 would be reported.
      if (shown.some((id) => !ancestors(shown.at(-1)).includes(id))) mixed.push(place + activeBranchPath);
      for (const { id, message } of messages.filter((one) => one.id in PARENTS))
        if (/<(\w+)>/.exec(JSON.stringify(message))?.[1] !== id && JSON.stringify(message).includes("<"))
          mixed.push(`${place}another's text in ${id}`);
    }
  expect(mixed).toEqual([]);
});
