import type { AcceptedMap, DiffPart } from "./fileDiffs";

export type { AcceptedMap, DiffPart } from "./fileDiffs";

/** What a list of parts consists of, in order. */
export type DiffStep =
  | { kind: "unchanged"; part: DiffPart }
  | { kind: "change"; index: number; removed?: DiffPart; added?: DiffPart };

/** A removed part directly followed by an added one is one change; any other is a change of its own. */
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
 * The text that the decisions leave of a file. When every change is rejected it is the old one, to the byte.
 * `defaultDecision` counts for what isn't decided.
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

/** A file's last line may lack its break; when other lines follow now, it gets one. */
const joinLines = (pieces: readonly string[]): string =>
  pieces.reduce((text, piece) => {
    const isOpen = piece && text && !text.endsWith("\n");
    return text + (isOpen ? (text.includes("\r\n") ? "\r\n" : "\n") : "") + piece;
  }, "");

/** One decision for every change. */
export const decideAll = (parts: readonly DiffPart[], accepted: boolean): AcceptedMap =>
  Object.fromEntries(Array.from({ length: countChanges(parts) }, (_, index) => [index, accepted]));
