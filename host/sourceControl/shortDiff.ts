import { StringDecoder } from "node:string_decoder";

const LOCK_FILE = /(\.lockb?|-lock\.(json|yaml)|shrinkwrap\.json|go\.sum)"?$/;
const NEXT_FILE = /(?<=\n)(?=diff --git )/;
/** Files beyond this number are left out. With more files, each would get too little text to say anything. */
const MOST_FILES = 100;
const HEADER_LENGTH = "\ndiff --git".length;

/**
 * Shortens a patch to `room` characters while git writes it. Shortening many megabytes at once would block the host.
 */
export class ShortDiff {
  private readonly decoder = new StringDecoder();
  /** the beginning of each file's patch, as much as would fit if it were the only file */
  private readonly files = [""];
  /** the end of the output so far, which can hold the beginning of the next file's header */
  private rest = "";

  constructor(private readonly room: number) {}

  add(output: Buffer): void {
    if (this.files.length > MOST_FILES) return;
    const texts = (this.rest + this.decoder.write(output)).split(NEXT_FILE);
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
      if (file.text.length > share) file.text = share > 2 ? `${file.text.slice(0, share - 2)}…\n` : "";
      left -= file.text.length;
    }
    return files.map(({ text }) => text).join("");
  }
}
