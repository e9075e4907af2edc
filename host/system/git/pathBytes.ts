import { isUtf8 } from "node:buffer";

/**
 * An otherwise unused character that stands for a byte of a file's name that isn't text, which Linux allows. So the
 * name can go to the window and come back.
 */
const BYTE = /([\u{10ff80}-\u{10ffff}])/u;
const FIRST = 0x10ff00;

function decodeName(name: Buffer): string {
  let text = "";
  for (let at = 0; at < name.length; ) {
    const end = [1, 2, 3, 4].map((length) => at + length).find((to) => isUtf8(name.subarray(at, to)));
    const character = end ? name.toString("utf8", at, end) : "";
    const isText = character && !BYTE.test(character);
    text += isText ? character : String.fromCodePoint(FIRST + name[at]);
    at = isText && end ? end : at + 1;
  }
  return text;
}

/** Reads names that git separates with zero bytes. */
export function decodePaths(names: Buffer): string {
  const text = names.toString();
  if (isUtf8(names) && !BYTE.test(text)) return text;
  const each = names.toString("latin1").split("\0");
  return each.map((name) => decodeName(Buffer.from(name, "latin1"))).join("\0");
}

export const encodePaths = (text: string): Buffer =>
  Buffer.concat(
    text
      .split(BYTE)
      .map((piece) =>
        BYTE.test(piece) ? Buffer.from([piece.codePointAt(0) as number]) : Buffer.from(piece),
      ),
  );

const octal = (byte: number) => `\\0${byte.toString(8).padStart(3, "0")}`;

/**
 * The command line that starts a program. Node only passes text on, so a shell makes names that aren't text, from the
 * numbers of their bytes.
 */
export function commandLine(program: string, args: string[]): [string, string[]] {
  if (!args.some((arg) => BYTE.test(arg))) return [program, args];
  const words = args.map((arg) => `"$(printf %b '${[...encodePaths(arg)].map(octal).join("")}')"`);
  return ["sh", ["-c", `exec ${program} ${words.join(" ")}`]];
}
