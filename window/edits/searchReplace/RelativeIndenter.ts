/*
 * Rewrites indentation as steps from line to line and turns such text back. The constructor picks
 * a marker that none of the given texts contains; makeRelative writes it for outdents and
 * makeAbsolute counts it again. Both directions therefore need the same marker, in practice the
 * same instance.
 */
import { splitLinesKeepingEndings } from "./lineText";

const withoutEnding = (line: string) => line.replace(/[\r\n]+$/, "");

/**
 * Replaces each line's indentation by its difference from the line before. Texts that differ only in their overall
 * indentation then become equal. Every line becomes two: the difference, and the content.
 */
export class RelativeIndenter {
  /** stands for one character less of indentation */
  readonly marker: string;

  /**
   * Pass every text that will be converted, since makeRelative throws on a text that contains the
   * marker.
   */
  constructor(texts: readonly string[]) {
    this.marker = findMarker(texts);
  }

  makeRelative(text: string): string {
    if (text.includes(this.marker))
      throw new Error(`Text already contains the outdent marker: ${this.marker}`);
    let previous = "";
    return splitLinesKeepingEndings(text, true)
      .map((line) => {
        // The line ending is cut off first because `\s*` would otherwise count it as indentation
        // on blank lines.
        const indent = withoutEnding(line).match(/^\s*/)?.[0] ?? "";
        const change = indent.length - previous.length;
        previous = indent;
        // Only lengths are compared. Going from 2 to 6 spaces gives the last 4 spaces, going from
        // 6 to 2 gives four markers, and equal lengths give an empty step.
        const step = change > 0 ? indent.slice(-change) : this.marker.repeat(-change);
        return `${step}\n${line.slice(indent.length)}`;
      })
      .join("");
  }

  makeAbsolute(text: string): string {
    const lines = splitLinesKeepingEndings(text, true);
    let previous = "";
    let absolute = "";
    for (let place = 0; place < lines.length; place += 2) {
      const content = lines[place + 1];
      if (content === undefined) {
        absolute += lines[place].trim() ? previous + lines[place] : lines[place];
        break;
      }
      previous = this.step(previous, withoutEnding(lines[place]));
      // A blank line gets no indentation, but its step still counts for the lines after it.
      absolute += content.trim() ? previous + content : content;
    }
    if (absolute.includes(this.marker))
      throw new Error("Error transforming text back to absolute indents: marker still present.");
    return absolute;
  }

  private step(previous: string, change: string): string {
    if (!change.startsWith(this.marker)) return previous + change;
    // A marker above U+FFFF takes two UTF-16 units, so a step of length 6 can mean three
    // characters of outdent.
    const outdent = change.length / this.marker.length;
    if (previous.length < outdent)
      throw new Error(`Error making absolute: prevIndent '${previous}' shorter than outdent '${change}'`);
    return previous.slice(0, previous.length - outdent);
  }
}

function findMarker(texts: readonly string[]): string {
  const isFree = (marker: string) => !texts.some((text) => text.includes(marker));
  if (isFree("←")) return "←";
  // Starting at 0x10000 keeps surrogate halves out of the candidates.
  for (let code = 0x10ffff; code >= 0x10000; code--) {
    const marker = String.fromCodePoint(code);
    if (isFree(marker)) return marker;
  }
  throw new Error("Could not find a unique marker for RelativeIndenter.");
}
