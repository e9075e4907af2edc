import { parsePatch } from "diff";
import type { DiffHunk, DiffPart } from "../../../edits";

export interface FileDiff {
  path: string;
  /** where a moved file was */
  origPath?: string;
  /** none for a file that isn't text, or was only moved */
  hunks: DiffHunk[];
  lineCount: number;
}

function toParts(lines: string[]): DiffPart[] {
  const runs: { sign: string; texts: string[] }[] = [];
  for (const line of lines) {
    const sign = line[0] ?? " ";
    // git's remark on a missing last line break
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

/** The files of a patch by git, and of each hunk so many lines; none of a patch that can't be read. */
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
