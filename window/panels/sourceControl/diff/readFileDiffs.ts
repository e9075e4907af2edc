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
  const parts: DiffPart[] = [];
  let lastSign = "";
  for (const line of lines) {
    const sign = line[0] ?? " ";
    // git's remark on a missing last line break
    if (sign === "\\") continue;
    if (sign !== lastSign) parts.push({ value: "", added: sign === "+", removed: sign === "-" });
    lastSign = sign;
    parts[parts.length - 1].value += `${line.slice(1)}\n`;
  }
  return parts;
}

const pathOf = (name?: string) => (name && name !== "/dev/null" ? name.replace(/^[ab]\//, "") : undefined);

/** The files of a patch by git; none of one that can't be read. */
export function readFileDiffs(patch: string): FileDiff[] {
  try {
    return parsePatch(patch).flatMap(({ oldFileName, newFileName, hunks }) => {
      const before = pathOf(oldFileName);
      const path = pathOf(newFileName) ?? before;
      if (!path) return [];
      return {
        path,
        origPath: before === path ? undefined : before,
        hunks: hunks.map(({ oldStart, newStart, lines }) => ({ oldStart, newStart, parts: toParts(lines) })),
        lineCount: hunks.reduce((count, { lines }) => count + lines.length + 1, 0),
      };
    });
  } catch {
    return [];
  }
}
