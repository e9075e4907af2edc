import { decodeLines } from "../disk/textEncoding";

const LOCK_FILE = /(\.lockb?|-lock\.(json|yaml)|shrinkwrap\.json|go\.sum)"?$/;
const NEXT_FILE = /(?<=\n)(?=diff --git )/;
/** Files beyond this number are left out. With more files, each would get too little text to say anything. */
const MOST_FILES = 100;
const HEADER_LENGTH = "\ndiff --git".length;

const CUT = "...\n";
/** Leaves out what may be only a part of a character. */
const cutTo = (length: number, text: string): string =>
  text.slice(0, length - CUT.length).replace(/[\x80-\xff]+$/, "") + CUT;

/**
 * Shortens a patch to `room` bytes while git writes it. Shortening many megabytes at once would block the host. Each file
 * can have an encoding of its own, so until the end, each byte is kept as one character.
 */
export class ShortDiff {
  /** the beginning of each file's patch, as much as would fit if it were the only file */
  private readonly files = [""];
  /** the end of the output so far, which can hold the beginning of the next file's header */
  private rest = "";

  constructor(private readonly room: number) {}

  add(output: Buffer): void {
    if (this.files.length > MOST_FILES) return;
    const texts = (this.rest + output.toString("latin1")).split(NEXT_FILE);
    const last = texts.pop() as string;
    for (const text of texts) {
      this.keep(text);
      this.files.push("");
    }
    this.rest = last.slice(-HEADER_LENGTH);
    this.keep(last.slice(0, -HEADER_LENGTH));
  }

  private keep(text: string): void {
    const place = this.files.length - 1;
    this.files[place] += text.slice(0, Math.max(0, this.room + 1 - this.files[place].length));
  }

  finish(): string {
    this.keep(this.rest);
    const files = this.files.slice(0, MOST_FILES).map((text) => {
      const header = text.slice(0, text.indexOf("\n"));
      return { text: LOCK_FILE.test(header) ? `${header}\n` : text };
    });
    // Short files come first, so that longer ones can use the room that is left.
    let left = this.room;
    for (const [place, file] of [...files].sort((a, b) => a.text.length - b.text.length).entries()) {
      const share = Math.floor(left / (files.length - place));
      if (file.text.length > share) file.text = share > CUT.length ? cutTo(share, file.text) : "";
      left -= file.text.length;
    }
    return decodeLines(Buffer.from(files.map(({ text }) => text).join(""), "latin1"));
  }
}
