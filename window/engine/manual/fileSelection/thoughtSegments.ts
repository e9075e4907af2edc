/*
 * Cuts a growing stream of text into parts, each with an optional heading and a body without path
 * lines. Added text collects in one buffer, from which finished parts are cut as soon as a heading
 * or an overlong stretch shows up. Reading the parts doesn't change the buffer, so it is possible
 * at any time during the stream.
 */
import type { ReasoningPart } from "../../../../contract";
import { withoutPathLines } from "./pathLines";

/**
 * The match stops before the line break that follows the heading, so the body begins with "\n".
 */
const HEADER = /(?:^|\n)\s*\*\*([^*]+)\*\*(?:\s*(?=\n))?[^\S\n]*/;
const SEGMENT_LENGTH = 600;

/** Splits streamed thoughts at their bold headings, and long ones at the end of a line or sentence. */
export class ThoughtSegments {
  private readonly finished: ReasoningPart[] = [];
  private header: string | undefined;
  private body = "";

  add(text: string): void {
    this.body += text;
    // One piece of text may hold several headings, so cutting goes on until nothing is left to
    // cut.
    while (this.cut());
  }

  /** all segments, including the one that is still being written */
  get all(): ReasoningPart[] {
    return this.header || this.body ? [...this.finished, this.segment(this.body)] : [...this.finished];
  }

  private cut(): boolean {
    const { body } = this;
    const heading = HEADER.exec(body);
    const longEnd = endOfLongSegment(body);
    // Whichever comes first wins: a heading or the end of an overlong segment.
    if (heading && heading.index < longEnd) {
      // The match begins with the line break before the heading, and the + 1 leaves it in the
      // earlier segment.
      if (heading.index > 0) this.finished.push(this.segment(body.slice(0, heading.index + 1)));
      this.header = heading[1].trim();
      this.body = body.slice(heading.index + heading[0].length);
      return true;
    }
    if (longEnd > body.length) return false;
    this.finished.push(this.segment(body.slice(0, longEnd)));
    // The rest of a long segment goes on without repeating the heading.
    this.header = undefined;
    this.body = body.slice(longEnd);
    return true;
  }

  private segment(body: string): ReasoningPart {
    return { header: this.header, body: withoutPathLines(body) };
  }
}

function endOfLongSegment(body: string): number {
  // The search starts after 600 characters. A full stop at index 692 is found at 92, so the
  // segment ends at 600 + 92 + 1 = 693. Infinity means that there is no such end yet.
  const end = body.slice(SEGMENT_LENGTH).search(/[\n.]/);
  return end < 0 ? Number.POSITIVE_INFINITY : SEGMENT_LENGTH + end + 1;
}
