import type { AcceptedMap, DiffPart } from "./fileDiffs";

export type { AcceptedMap, DiffPart } from "./fileDiffs";

export type DiffStep =
  | { kind: "unchanged"; part: DiffPart }
  | { kind: "change"; index: number; removed?: DiffPart; added?: DiffPart };

/**
 * A removed part directly followed by an added part is one change. Any other removed or added part is a change by
 * itself.
 */
export function diffSteps(parts: readonly DiffPart[]): DiffStep[] {
  const steps: DiffStep[] = [];
  let index = 0;
  for (let place = 0; place < parts.length; place++) {
    const part = parts[place];
    if (part.removed) {
      const next = parts[place + 1];
      const added = next?.added ? next : undefined;
      if (added) place++;
      steps.push({ kind: "change", index: index++, removed: part, added });
    } else if (part.added) steps.push({ kind: "change", index: index++, added: part });
    else steps.push({ kind: "unchanged", part });
  }
  return steps;
}

export const countChanges = (parts: readonly DiffPart[]): number =>
  diffSteps(parts).filter(({ kind }) => kind === "change").length;

/**
 * A file's text after the user's decisions. If every change is rejected, it equals the old text exactly.
 * `defaultDecision` applies to undecided changes.
 */
export function mergeDiffParts(
  parts: readonly DiffPart[],
  decisions: AcceptedMap,
  defaultDecision = false,
): string {
  const steps = diffSteps(parts);
  const isAccepted = (index: number) => decisions[index] ?? defaultDecision;
  const changes = steps.filter((step) => step.kind === "change");
  const isNew = changes.length ? changes.some(({ index }) => isAccepted(index)) : defaultDecision;
  return joinLines(
    steps.map((step) => {
      if (step.kind === "unchanged") return (isNew ? undefined : step.part.oldValue) ?? step.part.value;
      return (isAccepted(step.index) ? step.added : step.removed)?.value ?? "";
    }),
  );
}

/** Joins pieces of text. A file's last line may lack its line break, so it gets one if other lines follow now. */
const joinLines = (pieces: readonly string[]): string =>
  pieces.reduce((text, piece) => {
    const isOpen = piece && text && !text.endsWith("\n");
    return text + (isOpen ? (text.includes("\r\n") ? "\r\n" : "\n") : "") + piece;
  }, "");

export const decideAll = (parts: readonly DiffPart[], accepted: boolean): AcceptedMap =>
  Object.fromEntries(Array.from({ length: countChanges(parts) }, (_, index) => [index, accepted]));
