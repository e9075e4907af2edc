import { appendFile, copyFile, open, readFile, rename, rm, truncate } from "node:fs/promises";
import { dirname } from "node:path";
import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { applyChange, type ValueChange } from "../../../contract/valueChange";
import { createPause } from "../../storage/createPause";
import { replaceFile } from "../../storage/replaceFile";
import { fromExactJson, toExactJson } from "../exactJson";
import { ignoreMissing } from "../ignoreMissing";
import { makeFolder } from "../makeFolder";

/**
 * A chat's history on disk: one line for each accepted change. When these have outgrown the messages,
 * the file starts anew with a head line and one line for each message. What is added later always
 * stands behind a line end, so only the last line can be cut off by a crash, and nobody was told yet
 * that its change is kept.
 */
type Line = { revision: number; change: ValueChange } | { head: Head } | ChatMessage;

interface Head {
  revision: number;
  activeBranchPath: string[];
  /** how many of the next lines are messages */
  messages: number;
}

/** What a change turns into the next one. */
export type HistoryContent = Pick<ConversationSnapshot, "activeBranchPath" | "messages">;

export const EMPTY_HISTORY: ConversationSnapshot = { messages: [], activeBranchPath: [], revision: 0 };

interface Rewrite {
  takePlace(): Promise<void>;
  drop(): Promise<void>;
}

const MANY_CHANGES = 2000;
const MUCH_TEXT = 2_000_000;

export class HistoryFile {
  /** up to the end of the last good line */
  private bytes = 0;
  private hasTornEnd = false;
  private messageBytes = 0;
  private changes = 0;

  constructor(
    private readonly path: string,
    private readonly reportDamage: (what: string) => void,
  ) {}

  /** about what the history takes in memory */
  get size(): number {
    return this.bytes;
  }

  get hasOutgrownItself(): boolean {
    return this.changes > MANY_CHANGES || this.bytes - this.messageBytes > this.messageBytes + MUCH_TEXT;
  }

  async read(): Promise<ConversationSnapshot> {
    const file = (await readFile(this.path).catch(ignoreMissing)) ?? Buffer.alloc(0);
    const pause = createPause();
    let history = EMPTY_HISTORY;
    let messagesToCome = 0;
    for (let start = 0; start < file.length; ) {
      const end = file.indexOf(10, start);
      try {
        if (end < 0) throw new Error("the last line is cut off");
        const line = fromExactJson(file.toString("utf8", start, end)) as Line;
        if (messagesToCome > 0) {
          history.messages.push(line as ChatMessage);
          messagesToCome--;
          this.messageBytes = end + 1;
        } else if ("head" in line) {
          const { messages, ...head } = line.head;
          history = { ...head, messages: [] };
          messagesToCome = messages;
        } else if ("change" in line) {
          const { messages, activeBranchPath } = history;
          const content = applyChange({ activeBranchPath, messages }, line.change) as HistoryContent;
          history = { ...content, revision: line.revision };
          this.changes++;
        }
      } catch (error) {
        this.hasTornEnd = true;
        if (end >= 0 && end < file.length - 1) await this.keepDamaged(start, error as Error);
        break;
      }
      start = end + 1;
      this.bytes = start;
      await pause();
    }
    return history;
  }

  private async keepDamaged(at: number, error: Error): Promise<void> {
    const copy = `${this.path}.damaged-${new Date().toISOString().replaceAll(":", "-")}`;
    await copyFile(this.path, copy);
    this.reportDamage(
      `${this.path} can't be read from byte ${at} on (${error.message}). A copy is kept as ${copy}.`,
    );
  }

  /** Resolves when the line is with the operating system, where the end of this process can't harm it. */
  async add(revision: number, change: ValueChange): Promise<void> {
    const line = Buffer.from(`${toExactJson({ revision, change })}\n`);
    if (this.bytes === 0) await makeFolder(dirname(this.path));
    if (this.hasTornEnd) await truncate(this.path, this.bytes).catch(ignoreMissing);
    this.hasTornEnd = true;
    await appendFile(this.path, line);
    this.hasTornEnd = false;
    this.bytes += line.length;
    this.changes++;
  }

  /**
   * Writes the messages as they stand in `history` into a second file, which can then take the place of
   * this one if nothing was added meanwhile.
   */
  async prepareRewrite(history: ConversationSnapshot): Promise<Rewrite> {
    const { messages, ...head } = history;
    const lines = [Buffer.from(`${toExactJson({ head: { ...head, messages: messages.length } })}\n`)];
    const pause = createPause();
    for (const message of messages) {
      lines.push(Buffer.from(`${toExactJson(message)}\n`));
      await pause();
    }
    const content = Buffer.concat(lines);
    const next = `${this.path}.next`;
    await replaceFile(next, content, { flush: true });
    return {
      takePlace: async () => {
        await rename(next, this.path);
        this.hasTornEnd = false;
        this.bytes = this.messageBytes = content.length;
        this.changes = 0;
      },
      drop: () => rm(next, { force: true }),
    };
  }

  /** Resolves when the disk itself holds everything, so that a power cut can't harm it either. */
  async flush(): Promise<void> {
    if (this.bytes === 0) return;
    const file = await open(this.path, "r+");
    try {
      await file.datasync();
    } finally {
      await file.close();
    }
  }
}
