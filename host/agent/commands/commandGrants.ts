import { resolve } from "node:path";
import type { AllowableProgram } from "../../../contract";
import { inFormOfSystem } from "../../disk/writtenPath";
import { leadsOut, type Surroundings } from "./leadsOut";
import { allowableStart, onlyFilters } from "./programs";
import { type Call, readCommand } from "./readCommand";

/** The commands that an agent may run without asking, since the user has answered "always" to an earlier question. */
export interface CommandGrants {
  /** First words of commands, such as `git log`. Every command that begins with them is allowed. */
  starts: string[];
  /** command lines that are allowed only with exactly these words */
  lines: string[];
}

/** One call of a program in a command line that the user has allowed. */
export interface AllowedCall {
  call: Call;
  /**
   * When the user allowed the call, they saw only the words before this index. The later words mustn't name a place
   * outside the project.
   */
  seen: number;
}

/** A command line with more words can only be allowed as a whole. */
const MOST_WORDS = 100;

/**
 * Reads a command line. Leaves out a `cd` to the project at the beginning. Filters at the end, such as `| head`, are
 * returned separately.
 */
function readLine(command: string, projectDir: string): { text: string; calls?: Call[]; filters: Call[] } {
  const all = readCommand(command);
  if (!all?.length) return { text: command, filters: [] };
  const last = all.findLastIndex((call) => !onlyFilters(call));
  const first = all.findIndex((call, index) => index === last || !staysIn(projectDir, call));
  const calls = all.slice(first, last + 1);
  const words = calls.flatMap(({ words, separatorBefore }, index) => [
    ...(index ? [separatorBefore] : []),
    ...words.map(({ source }) => source),
  ]);
  return { text: words.join(" "), calls, filters: all.slice(last + 1) };
}

const staysIn = (folder: string, { words }: Call): boolean =>
  words.length === 2 &&
  words[0].meaning === "cd" &&
  resolve(folder, inFormOfSystem(words[1].meaning)) === folder;

/**
 * Returns the programs that a command line calls, each with its arguments. The user can also allow all later
 * calls that begin with the same words. Returns an empty list if only the whole line can be allowed.
 */
export async function allowablePrograms(
  command: string,
  surroundings: Surroundings,
): Promise<AllowableProgram[]> {
  const { calls: named = [], filters } = readLine(command, surroundings.project.folder);
  const all = [...named, ...filters];
  const calls = all.filter((call) => !onlyFilters(call));
  const starts = calls.map(allowableStart);
  const allowed = all.map((call) => ({ call, seen: call.program + 1 }));
  if (calls.flatMap(({ words }) => words).length > MOST_WORDS) return [];
  if (starts.includes("none") || (await leadsOut(allowed, surroundings))) return [];
  return calls.map(({ words }, index) => {
    const start = starts[index];
    return {
      words: words.map(({ source }) => source),
      length: typeof start === "object" && !starts.includes("unknown") ? start.length : 0,
    };
  });
}

/** Returns what the user's answer "always" allows: the first words of each program, or else the whole line. */
export function grantsFor(
  command: string,
  programs: AllowableProgram[] = [],
  lengths?: number[],
): CommandGrants {
  const starts = programs.map(({ words, length }, index) =>
    words.slice(0, lengths?.[index] ?? length).join(" "),
  );
  return starts.length && starts.every(Boolean) ? { starts, lines: [] } : { starts: [], lines: [command] };
}

/**
 * Whether the user has allowed this command. Words that the user hasn't seen mustn't name a place outside the project.
 */
export async function isCommandGranted(
  command: string,
  grants: CommandGrants,
  surroundings: Surroundings,
): Promise<boolean> {
  const allowed = findAllowed(command, grants, surroundings.project.folder);
  return allowed !== null && !(await leadsOut(allowed, surroundings));
}

function findAllowed(
  command: string,
  { starts, lines }: CommandGrants,
  projectDir: string,
): AllowedCall[] | null {
  // The user has seen every word of this command, so nothing is left to check.
  if ([...lines, ...starts].includes(command)) return [];
  const { text, calls = [], filters } = readLine(command, projectDir);
  const behind = filters.map((call) => ({ call, seen: call.program + 1 }));
  if (lines.some((line) => readLine(line, projectDir).text === text))
    return [...calls.map((call) => ({ call, seen: Number.POSITIVE_INFINITY })), ...behind];
  const known = starts.map(readCommand).flatMap((start) => (start?.length === 1 ? start : []));
  const allowed = calls.flatMap((call) => {
    if (onlyFilters(call)) return { call, seen: call.program + 1 };
    const start =
      allowableStart(call) === "none" ? undefined : known.find((start) => beginsWith(call, start));
    return start ? { call, seen: start.words.length } : [];
  });
  return calls.length && allowed.length === calls.length ? [...allowed, ...behind] : null;
}

const beginsWith = ({ words, program }: Call, start: Call): boolean =>
  start.words.length > program &&
  start.words.every(({ meaning }, index) => words[index]?.meaning === meaning);
