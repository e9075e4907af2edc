import { constants } from "node:fs";
import { appendFile, copyFile, open, readFile, rm, stat, truncate } from "node:fs/promises";
import { dirname, join } from "node:path";
import { crc32 } from "node:zlib";
import { hostText } from "../../../contract";
import { fromExactJson, toExactJson } from "../../../contract/exactJson";
import type { ValueChange } from "../../../contract/valueChange";
import { createPause, inSteps } from "../../async/createPause";
import { joinAdjacent } from "../../channels/packParts";
import { readLargeFile } from "../../storage/readLargeFile";
import { rename } from "../../storage/rename";
import { replaceFile } from "../../storage/replaceFile";
import { ignoreMissing } from "../ignoreMissing";
import { makeFolder } from "../makeFolder";
import { applyHistoryChange, EMPTY_HISTORY, type HistoryState, linesOf } from "./historyState";
import { salvage } from "./salvage";
import { isStandIn, standIn } from "./standIn";
import { applyStoredChange, type StoredChange } from "./storedChange";
import { StoredMessage, type TreeNode } from "./storedMessage";

/**
 * A line of a chat's history on disk. Each accepted change adds one. When the changes have outgrown the messages, the
 * file is written anew: a head line, a line for each message's place, and then the messages. A crash can cut off only
 * the last line, and nobody was told yet that its change is kept.
 *
 * Changes of the former form name messages by their positions. A file that has some of these is written anew soon
 * after its next change.
 */
export type Line = StoredChange | FormerChange | { head: Head };

interface FormerChange {
  revision: number;
  change: ValueChange;
}

interface Head {
  revision: number;
  activeBranchPath: string[];
  messages: number;
}

/** Where a message stands in the tree and in the file, so that the messages needn't be parsed to open a chat. */
export interface Place extends TreeNode {
  bytes: number;
  /** the checksum of its line, which shows damage without parsing it */
  sum: number;
}

interface Rewrite {
  takePlace(): Promise<void>;
  drop(): Promise<void>;
}

const LINE_END = 10;
/** Whether this can be the first change of a new chat, cut off by a crash. */
const isBeginning = (file: Buffer) => '{"revision":1,'.startsWith(file.toString("latin1", 0, 14));
const MANY_CHANGES = 1000;
const MUCH_TEXT = 10_000;

/** The id of the message in a line; undefined when the line is damaged. */
function idIn(line: Buffer): { id?: string } | undefined {
  try {
    return { id: JSON.parse(line.toString())?.id };
  } catch {
    return undefined;
  }
}

export class HistoryFile {
  /** up to the end of the last good line */
  private bytes = 0;
  private hasTornEnd = false;
  /** up to the end of the last message */
  private messageBytes = 0;
  private changes = 0;

  constructor(
    public path: string,
    private readonly reportDamage: (what: string) => void,
    /** Called when the file is gone or replaced; whoever finds it elsewhere sets `path`. */
    private readonly lookForIt: (path: string) => void = () => {},
  ) {}

  /** about what the history takes in memory */
  get size(): number {
    return this.bytes;
  }

  get hasOutgrownItself(): boolean {
    const changeBytes = this.bytes - this.messageBytes;
    return this.changes > MANY_CHANGES || changeBytes > MUCH_TEXT + this.messageBytes / 4;
  }

  /**
   * Whether somebody has put another file in this one's place, such as a backup or what another machine wrote.
   * A missing file doesn't count: it was cleaned up, and is written anew.
   */
  async isReplaced(): Promise<boolean> {
    const { bytes } = this;
    if (this.hasTornEnd) return false;
    const file = await stat(this.path).catch(() => null);
    return file !== null && bytes === this.bytes && file.size !== bytes;
  }

  async read(): Promise<HistoryState> {
    const file = (await readLargeFile(this.path).catch(ignoreMissing)) ?? Buffer.alloc(0);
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
            // Has the file written anew after its next change, without the former form.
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

  /** Has the file written anew, so that the next start finds no damage to report. */
  private forceRewrite(): void {
    this.changes = MANY_CHANGES + 1;
  }

  /** Reads what is sound in a damaged file. Throws if that's nothing, since the chat must not pass for a new one. */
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

  /**
   * Adds the change that led to `history`. Resolves when it's with the operating system, where the end of
   * this process can't harm it.
   */
  async add(history: HistoryState, change: StoredChange): Promise<void> {
    const line = Buffer.from(`${toExactJson(change)}\n`);
    if (this.bytes === 0) await makeFolder(dirname(this.path));
    if (await this.isReplaced()) {
      // Somebody put another file here, which the change doesn't fit. A copy of that file is kept.
      const path = this.nameOfCopy("replaced");
      await copyFile(this.path, path);
      this.reportDamage(hostText("chatReplaced", { title: await this.title(), path }));
      return this.writeAnew(history);
    }
    if (this.hasTornEnd) await truncate(this.path, this.bytes).catch(ignoreMissing);
    this.hasTornEnd = true;
    const flag = this.bytes === 0 ? "a" : constants.O_APPEND | constants.O_WRONLY;
    try {
      await appendFile(this.path, line, { flag, mode: 0o600 });
    } catch (error) {
      ignoreMissing(error as NodeJS.ErrnoException);
      return this.writeAnew(history);
    }
    this.hasTornEnd = false;
    this.bytes += line.length;
    this.changes++;
  }

  /** Writes the whole file after it was replaced or is gone, at its new place if the project was renamed. */
  private async writeAnew(history: HistoryState): Promise<void> {
    this.lookForIt(this.path);
    await makeFolder(dirname(this.path));
    const rewrite = await this.prepareRewrite(history);
    await rewrite.takePlace();
  }

  /**
   * Writes the messages as they stand in `history` into a second file, which can then take the place of
   * this one if nothing was added meanwhile.
   */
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
