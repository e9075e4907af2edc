import { type AcceptedMap, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { linesOf } from "../../../contract/diffTexts";
import { omitUnchanged } from "../diffParts/omittedLines";

export interface DiffSides {
  original: string;
  modified: string;
}

/** Two compared texts that hold only the changes and the lines around them. */
export interface DiffExcerpt extends DiffSides {
  /** each line's number in the file; undefined for the "⋯" in place of omitted lines */
  originalNumbers: (number | undefined)[];
  modifiedNumbers: (number | undefined)[];
}

const LEFT_OUT = "⋯\n";

/** In older chats, the part's text may be in another property. */
function textOf(part: DiffPart | undefined): string {
  const { value, text, content } = (part ?? {}) as { value?: unknown; text?: unknown; content?: unknown };
  const given = value ?? text ?? content ?? "";
  return Array.isArray(given) ? given.join("") : String(given);
}

/** The two texts that the parts compare. With decisions, the new text has only the accepted changes. */
export function excerptOf(parts: readonly DiffPart[], decisions?: AcceptedMap): DiffExcerpt {
  const sides = { original: new Side(), modified: new Side() };
  const steps = diffSteps(omitUnchanged(parts));
  for (const [place, step] of steps.entries()) {
    if (step.kind === "change") {
      const isKept = !decisions || Boolean(decisions[step.index]);
      sides.original.add(textOf(step.removed));
      sides.modified.add(textOf(isKept ? step.added : step.removed));
    } else if (step.part.omitted) {
      const isBetween = place > 0 && place < steps.length - 1;
      for (const side of Object.values(sides)) side.skip(step.part.count, isBetween);
    } else {
      sides.original.add(step.part.oldValue ?? textOf(step.part));
      sides.modified.add(textOf(step.part));
    }
  }
  return {
    original: sides.original.text,
    modified: sides.modified.text,
    originalNumbers: sides.original.numbers,
    modifiedNumbers: sides.modified.numbers,
  };
}

class Side {
  text = "";
  readonly numbers: (number | undefined)[] = [];
  private next = 1;

  add(text: string): void {
    this.text += text;
    for (const _line of linesOf(text)) this.numbers.push(this.next++);
  }
  skip(count = 0, isMarked: boolean): void {
    this.next += count;
    if (!isMarked) return;
    this.text += LEFT_OUT;
    this.numbers.push(undefined);
  }
}
