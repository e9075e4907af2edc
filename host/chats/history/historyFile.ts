import { constants } from "node:fs";
import { appendFile, copyFile, open, readFile, rm, stat, truncate } from "node:fs/promises";
import { dirname, join } from "node:path";
import { crc32 } from "node:zlib";
import { hostText } from "../../../contract";
import { fromExactJson, toExactJson } from "../../../contract/exactJson";
import type { ValueChange } from "../../../contract/valueChange";
import { createPause, inSteps } from "../../async/createPause";
import { joinAdjacent } from "../../channels/packParts";
import { ignoreMissing } from "../../storage/ignoreMissing";
import { patiently } from "../../storage/patiently";
import { readLargeFile } from "../../storage/readLargeFile";
import { rename } from "../../storage/rename";
import { replaceFile } from "../../storage/replaceFile";
import { makeFolder } from "../makeFolder";
import { applyHistoryChange, EMPTY_HISTORY, type HistoryState, linesOf } from "./historyState";
import { salvage } from "./salvage";
import { isStandIn, standIn } from "./standIn";
import { applyStoredChange, type StoredChange } from "./storedChange";
import { StoredMessage, type TreeNode } from "./storedMessage";

/**
 * A line of the file that stores a chat's history. Each change adds a line. When the file has grown too long,
 * it's written anew: first a `Head`, then a `Place` for each message, then the messages themselves. Later
 * changes follow after these.
 */
export type Line = StoredChange | FormerChange | { head: Head };

/** A change as older versions stored it. It refers to messages by their positions in the list. */
interface FormerChange {
  revision: number;
  change: ValueChange;
}

interface Head {
  revision: number;
  activeBranchPath: string[];
  messages: number;
}

/** Where a message is in the tree and in the file. So a chat can be opened without parsing its messages. */
export interface Place extends TreeNode {
  bytes: number;
  /** the checksum of the message's line */
  sum: number;
}

interface Rewrite {
  takePlace(): Promise<void>;
  drop(): Promise<void>;
}

const LINE_END = 10;
/** Whether the file holds only the beginning of a new chat's first line, because a crash has cut off the rest. */
const isBeginning = (file: Buffer) => '{"revision":1,'.startsWith(file.toString("latin1", 0, 14));
const MANY_CHANGES = 1000;
const MUCH_TEXT = 10_000;

function idIn(line: Buffer): { id?: string } | undefined {
  try {
    return { id: JSON.parse(line.toString())?.id };
  } catch {
    return undefined;
  }
}

export class HistoryFile {
  /** the length of the file up to the end of the last undamaged line */
  private bytes = 0;
  /** whether part of a line may follow after `bytes`, because a write was cut off */
  private hasTornEnd = false;
  /** the length of the file up to the end of the messages; the changes come after them */
  private messageBytes = 0;
  private changes = 0;

  constructor(
    public path: string,
    private readonly reportDamage: (what: string) => void,
    /**
     * Called before a deleted or replaced file is written again. If the user has moved the whole project,
     * this function corrects the `path` of this object.
     */
    private readonly lookForIt: (path: string) => void = () => {},
  ) {}

  /** roughly the memory that the history takes */
  get size(): number {
    return this.bytes;
  }

  get hasOutgrownItself(): boolean {
    const changeBytes = this.bytes - this.messageBytes;
    return this.changes > MANY_CHANGES || changeBytes > MUCH_TEXT + this.messageBytes / 4;
  }

  /**
   * Whether another program replaced the file, for example by a backup. A missing file doesn't count, since `add`
   * writes it again.
   */
  async isReplaced(): Promise<boolean> {
    const { bytes } = this;
    if (this.hasTornEnd) return false;
    const file = await stat(this.path).catch(() => null);
    return file !== null && bytes === this.bytes && file.size !== bytes;
  }

  async read(): Promise<HistoryState> {
    const file = (await patiently(() => readLargeFile(this.path)).catch(ignoreMissing)) ?? Buffer.alloc(0);
    const pause = createPause();
    let history = EMPTY_HISTORY;
    while (this.bytes < file.length) {
      const start = this.bytes;
      const end = file.indexOf(LINE_END, start) + 1;
      try {
        if (end === 0) throw new Error("its last line is cut off");
        const line = fromExactJson(file.toString("utf8", start, end)) as Line;
        if ("head" in line) history = await this.readMessages(file, end, line.head);
        else {
          if ("change" in line) {
            history = { ...applyHistoryChange(history, line.change), revision: line.revision };
            // This makes `hasOutgrownItself` true after the next change, so that the file is written anew in
            // the present format.
            this.changes = MANY_CHANGES;
          } else {
            history = applyStoredChange(history, line);
            this.changes++;
          }
          this.bytes = end;
        }
      } catch {
        if (end === 0 && (start > 0 || isBeginning(file))) this.hasTornEnd = true;
        else history = await this.salvage(file);
        break;
      }
      await pause();
    }
    return history;
  }

  private async readMessages(
    file: Buffer,
    from: number,
    { messages: count, ...head }: Head,
  ): Promise<HistoryState> {
    const pause = createPause();
    const places: Place[] = [];
    let start = from;
    while (places.length < count) {
      const end = file.indexOf(LINE_END, start) + 1;
      if (places.push(JSON.parse(file.toString("utf8", start, end))) % 100 === 0) await pause();
      start = end;
    }
    const messages: StoredMessage[] = [];
    let isDamaged = false;
    await inSteps(places, (place) => {
      const isWhole = file[start + place.bytes - 1] === LINE_END;
      const end = isWhole ? start + place.bytes : file.indexOf(LINE_END, start) + 1;
      if (end <= start) throw new Error("a message isn't where it should be");
      const line = file.subarray(start, end);
      start = end;
      const found = place.sum === crc32(line) ? place : idIn(line);
      if (found && found.id !== place.id) throw new Error("a message isn't where it should be");
      isDamaged ||= !found;
      messages.push(found ? StoredMessage.fromLine(place, line) : standIn(place));
    });
    this.bytes = this.messageBytes = start;
    if (isDamaged) {
      await this.keepDamaged();
      this.forceRewrite();
    }
    return { ...head, messages };
  }

  /**
   * Makes `hasOutgrownItself` true, so that the damaged file is soon written anew. Otherwise the next start would
   * report the same damage again.
   */
  private forceRewrite(): void {
    this.changes = MANY_CHANGES + 1;
  }

  /**
   * Reads the messages of a damaged file that are still whole. Throws if there are none: the chat would otherwise look
   * like a new one, and the damaged file would be overwritten.
   */
  private async salvage(file: Buffer): Promise<HistoryState> {
    const history = await salvage(file);
    if (history.messages.every(isStandIn))
      throw new Error(`${this.path} is damaged, and no message in it can be read.`);
    this.bytes = this.messageBytes = file.lastIndexOf(LINE_END) + 1;
    this.hasTornEnd = this.bytes < file.length;
    await this.keepDamaged();
    this.forceRewrite();
    return history;
  }

  private nameOfCopy(why: string): string {
    return `${this.path}.${why}-${new Date().toISOString().replaceAll(":", "-")}`;
  }

  private async keepDamaged(): Promise<void> {
    await copyFile(this.path, this.nameOfCopy("damaged"));
    this.reportDamage(hostText("chatDamaged", { title: await this.title() }));
  }

  private title(): Promise<string> {
    return readFile(join(dirname(this.path), "chat.json"), "utf8")
      .then((text) => JSON.parse(text).title as string)
      .catch(() => "Chat");
  }

  reportUnwritten(reason: string): void {
    this.reportDamage(hostText("chatNotSaved", { folder: dirname(this.path), reason }));
  }

  /** Appends the change that led to `history`. Once this resolves, a crash of the host can't lose the change. */
  async add(history: HistoryState, change: StoredChange): Promise<void> {
    const line = Buffer.from(`${toExactJson(change)}\n`);
    if (this.bytes === 0) await makeFolder(dirname(this.path));
    if (await this.isReplaced()) {
      // Another program has put a different file here, and the change doesn't fit that file. So that file is
      // kept as a copy, and the history is written anew.
      const path = this.nameOfCopy("replaced");
      await copyFile(this.path, path);
      this.reportDamage(hostText("chatReplaced", { title: await this.title(), path }));
      return this.writeAnew(history);
    }
    if (this.hasTornEnd) await truncate(this.path, this.bytes).catch(ignoreMissing);
    this.hasTornEnd = true;
    const flag = this.bytes === 0 ? "a" : constants.O_APPEND | constants.O_WRONLY;
    try {
      await patiently(() => appendFile(this.path, line, { flag, mode: 0o600 }));
    } catch (error) {
      ignoreMissing(error as NodeJS.ErrnoException);
      return this.writeAnew(history);
    }
    this.hasTornEnd = false;
    this.bytes += line.length;
    this.changes++;
  }

  /** Writes the whole history again after its file was replaced or deleted. */
  private async writeAnew(history: HistoryState): Promise<void> {
    this.lookForIt(this.path);
    await makeFolder(dirname(this.path));
    const rewrite = await this.prepareRewrite(history);
    await rewrite.takePlace();
  }

  /** Writes `history` to a second file, which `takePlace` puts in this file's place and `drop` deletes. */
  async prepareRewrite(history: HistoryState): Promise<Rewrite> {
    const { revision, activeBranchPath, messages } = history;
    const messageLines = await linesOf(history);
    const head: Head = { revision, activeBranchPath, messages: messages.length };
    const places = messages.map(
      ({ node }, index): Place => ({
        ...node,
        bytes: messageLines[index].length,
        sum: crc32(messageLines[index]),
      }),
    );
    const top = [{ head }, ...places].map((line) => `${JSON.stringify(line)}\n`).join("");
    const lines = [Buffer.from(top), ...messageLines];
    const next = `${this.path}.next`;
    await replaceFile(next, joinAdjacent(lines), { flush: true, mode: 0o600 });
    return {
      takePlace: async () => {
        await rename(next, this.path);
        this.hasTornEnd = false;
        this.bytes = this.messageBytes = lines.reduce((sum, { length }) => sum + length, 0);
        this.changes = 0;
      },
      drop: () => rm(next, { force: true }),
    };
  }

  /** Resolves when everything is on the disk, where not even a power cut can harm it. */
  async flush(): Promise<void> {
    if (this.bytes === 0) return;
    const file = await patiently(() => open(this.path, "r+"));
    try {
      await file.datasync();
    } finally {
      await file.close();
    }
  }
}
