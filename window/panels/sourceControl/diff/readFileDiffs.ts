import { parsePatch } from "diff";
import type { DiffPart } from "../../../../contract";
import type { DiffHunk } from "../../../edits";

export interface FileDiff {
  path: string;
  /** the previous path of a moved file */
  origPath?: string;
  /** empty for binary files and files that were only moved */
  hunks: DiffHunk[];
  lineCount: number;
}

function toParts(lines: string[]): DiffPart[] {
  const runs: { sign: string; texts: string[] }[] = [];
  for (const line of lines) {
    const sign = line[0] ?? " ";
    // git's note that the last line has no line break
    if (sign === "\\") continue;
    if (sign !== runs.at(-1)?.sign) runs.push({ sign, texts: [] });
    runs.at(-1)?.texts.push(line.slice(1));
  }
  return runs.map(({ sign, texts }) => ({
    value: `${texts.join("\n")}\n`,
    added: sign === "+",
    removed: sign === "-",
  }));
}

const pathOf = (name?: string) => (name && name !== "/dev/null" ? name.replace(/^[ab]\//, "") : undefined);

/** Parses a git patch, with at most `mostLines` lines for each hunk. Returns an empty list if the patch is invalid. */
export function readFileDiffs(patch: string, mostLines = Number.POSITIVE_INFINITY): FileDiff[] {
  try {
    return parsePatch(patch).flatMap(({ oldFileName, newFileName, hunks }) => {
      const before = pathOf(oldFileName);
      const path = pathOf(newFileName) ?? before;
      if (!path) return [];
      return {
        path,
        origPath: before === path ? undefined : before,
        hunks: hunks.map(({ oldStart, newStart, lines }) => ({
          oldStart,
          newStart,
          parts: toParts(lines.slice(0, mostLines)),
        })),
        lineCount: hunks.reduce((count, { lines }) => count + lines.length + 1, 0),
      };
    });
  } catch {
    return [];
  }
}
