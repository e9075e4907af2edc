import { createContext } from "react";
import { readLines } from "./readLines";

/** The link targets and notes that a text defines. They apply to all of its parts. */
export interface Definitions {
  /** the line that defines each link, by the link's name */
  links: ReadonlyMap<string, string>;
  /** the names of the notes in their order */
  notes: readonly string[];
}

export const NO_DEFINITIONS: Definitions = { links: new Map(), notes: [] };

export const DefinitionsContext = createContext(NO_DEFINITIONS);

const DEFINITION = /^ {0,3}\[((?:\\.|[^\][\\])+)\]:(.*)$/;
const nameOf = (label: string): string => label.trim().replace(/\s+/g, " ").toLowerCase();

/** Finds the lines that define links and notes. In a growing text, it continues after the last such line. */
export class DefinitionFinder {
  private lines: string[] = [];
  /** where the last found line ends */
  private end = 0;
  /** the text that was searched already */
  private known = "";

  find(text: string, isGrowing: boolean): string[] {
    // The last line of a growing text may be incomplete.
    const whole = isGrowing ? text.slice(0, text.lastIndexOf("\n") + 1) : text;
    if (!whole.startsWith(this.known)) {
      this.lines = [];
      this.end = 0;
      this.known = "";
    }
    if (!/^ {0,3}\[[^\]\n]+\]:/m.test(whole.slice(this.known.length))) return this.lines;
    this.known = whole;
    const from = this.end;
    for (const { start, text: line, isCode } of readLines(whole.slice(from))) {
      if (isCode || !DEFINITION.test(line)) continue;
      this.lines = [...this.lines, line];
      this.end = from + start + line.length;
    }
    return this.lines;
  }
}

export function toDefinitions(lines: readonly string[]): Definitions {
  const links = new Map<string, string>();
  const notes = new Set<string>();
  for (const line of lines) {
    const [, label, target] = DEFINITION.exec(line) ?? [];
    const name = nameOf(label);
    if (name.startsWith("^")) notes.add(name.slice(1));
    else if (target.trim() && !links.has(name)) links.set(name, line);
  }
  return lines.length > 0 ? { links, notes: [...notes] } : NO_DEFINITIONS;
}

export const definitionsIn = (text: string): Definitions =>
  toDefinitions(new DefinitionFinder().find(text, false));

/** The definitions that a piece of text uses, as lines to put before it. */
export function definitionsFor(piece: string, { links, notes }: Definitions): string {
  if (links.size + notes.length === 0) return "";
  const used = new Set<string>();
  for (const [, label] of piece.matchAll(/\[((?:\\.|[^\][\\])+)\]/g)) {
    const name = nameOf(label);
    const definition = name.startsWith("^")
      ? notes.includes(name.slice(1)) && `[${label}]:`
      : links.get(name);
    if (definition) used.add(definition);
  }
  return used.size > 0
    ? `${[...used].sort((a, b) => +b.startsWith("[^") - +a.startsWith("[^")).join("\n")}\n\n`
    : "";
}
