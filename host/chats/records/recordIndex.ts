import { appendFile, readFile } from "node:fs/promises";
import { isRecord } from "../../../contract";
import { inSteps } from "../../async/createPause";
import { patiently } from "../../storage/patiently";
import { replaceFile } from "../../storage/replaceFile";
import { type Fields, hasShape } from "../../storage/shapes";
import { isFileName } from "../chatFolder";
import type { ChatRecord } from "../chats";

export const INDEX_FILE = "index.jsonl";

export const CHAT_RECORD: Fields = {
  id: "string",
  title: "string",
  createdAt: "number",
  updatedAt: "number",
  "sessionType?": "string",
  "parentSessionId?": "string",
  "groupName?": "string",
};

export const isChatRecord = (record: ChatRecord): boolean =>
  hasShape(record, CHAT_RECORD) && isFileName(record.id);

/** Entries with `removed` come from earlier versions of the program. */
type Entry = { chat: ChatRecord } | { removed: string } | { current: string | null };

export interface IndexContent {
  chats: Map<string, ChatRecord>;
  current: string | null;
}

/**
 * Each chat's folder contains the chat's record: its title, its dates and more. This class keeps a file with the
 * records of all chats, so that the list of chats opens quickly. If the file is lost, it can be made again from the
 * folders.
 */
export class RecordIndex {
  private writing: Promise<void> = Promise.resolve();

  constructor(private readonly path: string) {}

  async read(): Promise<IndexContent> {
    // This is faster than `readFile` with an encoding, which decodes the file piece by piece.
    const text = await patiently(() => readFile(this.path)).then(String, () => "");
    const content: IndexContent = { chats: new Map(), current: null };
    const lines = text.split("\n");
    await inSteps(lines, (line) => line && applyLine(content, line));
    if (lines.length > 2 * content.chats.size + 500) await this.replace(content).catch(() => {});
    return content;
  }

  /**
   * Each entry begins with a line break. If a crash has cut off the entry before, the new one still gets a line of its
   * own.
   */
  add(...entries: Entry[]): Promise<void> {
    const text = entries.map((entry) => `\n${JSON.stringify(entry)}`).join("");
    return this.inOrder(() => patiently(() => appendFile(this.path, text, { mode: 0o600 })));
  }

  replace({ chats, current }: IndexContent): Promise<void> {
    return this.inOrder(async () => {
      const lines = [JSON.stringify({ current } satisfies Entry)];
      await inSteps([...chats.values()], (chat) => lines.push(JSON.stringify({ chat } satisfies Entry)));
      await replaceFile(this.path, lines.join("\n"), { mode: 0o600 });
    });
  }

  private inOrder(write: () => Promise<void>): Promise<void> {
    const written = this.writing.then(write);
    this.writing = written.catch(() => {});
    return written;
  }
}

function applyLine(content: IndexContent, line: string): void {
  let entry: Entry;
  try {
    entry = JSON.parse(line);
  } catch {
    return;
  }
  if (!isRecord(entry)) return;
  if ("chat" in entry) {
    if (isChatRecord(entry.chat)) content.chats.set(entry.chat.id, entry.chat);
  } else if ("removed" in entry) content.chats.delete(entry.removed);
  else content.current = typeof entry.current === "string" ? entry.current : null;
}
