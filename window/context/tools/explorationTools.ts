/*
 * Recognizes tools that only look things up and writes the one-line notes that stand in for their
 * results. createCondensedRepresentation picks the wording by tool name, and the counting helpers
 * supply its numbers from the result. Read tools and unlisted tools get their notes from the
 * shared contract instead.
 */
import { buildEvictionStubIfShorter, buildReadEvictionStub, isReadTool, isRecord } from "../../../contract";
import { jsonText } from "./jsonText";

/** Tools that only search or read. Their results can be read again. */
const EXPLORATION_TOOL_NAMES = new Set([
  "Glob",
  "Grep",
  "Read",
  "ReadRange",
  "ReadFile",
  "OpenBrowserTab",
  "DiscoverScreenshotTargets",
]);

export const isExplorationToolName = (name: unknown): boolean => EXPLORATION_TOOL_NAMES.has(String(name));

/**
 * Wider than the name check: an evicted result counts as exploration whatever its tool is called.
 */
export const isExplorationTool = (name: unknown, isEvicted = false): boolean =>
  isEvicted || isReadTool(name) || isExplorationToolName(name);

/**
 * Blank lines don't count, so "a\n \nb" gives 2. A result that isn't a string gives 0.
 */
const countFilledLines = (result: unknown): number =>
  typeof result === "string" ? result.split("\n").filter((line) => line.trim()).length : 0;
const countGrepMatches = countFilledLines;
const countGlobFiles = countFilledLines;

/**
 * The result may be an object, JSON text or plain lines. Text that doesn't parse is counted by its
 * filled lines, so this never throws on plain output.
 */
function countDiscoveredTargets(result: unknown): number {
  if (typeof result !== "string") return countTargets(result);
  try {
    return countTargets(JSON.parse(result));
  } catch {
    return countFilledLines(result);
  }
}

function countTargets(found: unknown): number {
  if (Array.isArray(found)) return found.length;
  if (!isRecord(found)) return 0;
  // A stated count wins over the length of the list.
  if (typeof found.count === "number") return found.count;
  return Array.isArray(found.windows) ? found.windows.length : 0;
}

export interface CondensableCall {
  name: string;
  args?: unknown;
  result?: unknown;
}

/** Builds the line that replaces a whole result. */
export function createCondensedRepresentation({ name, args, result }: CondensableCall): string {
  const { pattern = "unknown", url = "unknown" } = isRecord(args) ? args : {};
  const text =
    typeof result === "string" ? result : result === undefined || result === null ? "" : jsonText(result);
  switch (name) {
    case "Grep":
      return `[Grep: "${pattern}" - ${countGrepMatches(result)} matches]`;
    case "Glob":
      return `[Glob: "${pattern}" - ${countGlobFiles(result)} files]`;
    case "Read":
    case "ReadRange":
    case "ReadFile":
      return buildReadEvictionStub(name, args, text);
    case "OpenBrowserTab":
      return `[OpenBrowserTab: ${url} - browsed]`;
    case "DiscoverScreenshotTargets":
      return `[DiscoverScreenshotTargets: ${countDiscoveredTargets(result)} targets found]`;
    default:
      // The fallback applies when no stub comes back, as for the result "short".
      return buildEvictionStubIfShorter(name, args, text) ?? `[${name}: completed]`;
  }
}
