import { createContext } from "react";
import { readLines } from "./readLines";

/** What a text defines for all of its parts: the targets of links, and notes. */
export interface Definitions {
  /** the defining line of each link, by its name */
  links: ReadonlyMap<string, string>;
  /** the names of the notes, in their order */
  notes: readonly string[];
}

export const NO_DEFINITIONS: Definitions = { links: new Map(), notes: [] };

export const DefinitionsContext = createContext(NO_DEFINITIONS);

const DEFINITION = /^ {0,3}\[((?:\\.|[^\][\\])+)\]:(.*)$/;
const nameOf = (label: string): string => label.trim().replace(/\s+/g, " ").toLowerCase();

/** The lines that define something; of a text that grows, not the one that is still being written. */
export function findDefinitionLines(text: string, isGrowing: boolean): string[] {
  if (!/^ {0,3}\[[^\]\n]+\]:/m.test(text)) return [];
  const lines = Array.from(readLines(text), (line) => (line.isCode || line.isBlank ? "" : line.text));
  return lines
    .slice(0, isGrowing && !text.endsWith("\n") ? -1 : undefined)
    .filter((line) => DEFINITION.test(line));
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

/** What a piece needs before it, so that it knows the definitions that it uses. */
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
