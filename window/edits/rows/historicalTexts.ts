import { type AcceptedMap, type DiffPart, diffSteps } from "../diffParts/diffParts";

export interface DiffSides {
  original: string;
  modified: string;
}

/** Parts of older chats may name their text otherwise. */
function textOf(part: DiffPart | undefined): string {
  const { value, text, content } = (part ?? {}) as { value?: unknown; text?: unknown; content?: unknown };
  const given = value ?? text ?? content ?? "";
  return Array.isArray(given) ? given.join("") : String(given);
}

/** The two texts that the parts compare. With decisions, the new one has only what was accepted. */
export function sidesOf(parts: readonly DiffPart[], decisions?: AcceptedMap): DiffSides {
  const sides = { original: "", modified: "" };
  for (const step of diffSteps(parts)) {
    if (step.kind === "unchanged") {
      sides.original += step.part.oldValue ?? textOf(step.part);
      sides.modified += textOf(step.part);
      continue;
    }
    const isKept = !decisions || Boolean(decisions[step.index]);
    sides.original += textOf(step.removed);
    sides.modified += textOf(isKept ? step.added : step.removed);
  }
  return sides;
}
