import type { ResponseContentItem } from "../../../contract";
import type { SegmentFolding } from "../../engine";

/** Neighbouring parts of a reply: either text for the user, or work that can be folded. */
export interface ItemGroup {
  kind: "output" | "thinking";
  startIndex: number;
  indices: number[];
}

/** Without `foldToolOnlyRuns`, tool calls without any thoughts aren't folded but count as output. */
export function groupIntoThinkingRuns(
  kinds: readonly SegmentFolding[],
  { foldToolOnlyRuns = false } = {},
): ItemGroup[] {
  const groups: ItemGroup[] = [];
  for (let start = 0; start < kinds.length; ) {
    const isOutput = kinds[start] === "output";
    let end = start + 1;
    while (end < kinds.length && (kinds[end] === "output") === isOutput) end++;
    const indices = Array.from({ length: end - start }, (_, offset) => start + offset);
    const isRun = !isOutput && (foldToolOnlyRuns || indices.some((index) => kinds[index] === "reasoning"));
    const last = groups.at(-1);
    if (isRun) groups.push({ kind: "thinking", startIndex: start, indices });
    else if (last?.kind === "output") last.indices.push(...indices);
    else groups.push({ kind: "output", startIndex: start, indices });
    start = end;
  }
  return groups;
}

/** The time in milliseconds of a date, a number or a date as text, or nothing for any other value. */
export function toTimeMs(value: unknown): number | undefined {
  if (value === null || value === undefined) return undefined;
  const time = new Date(value as string).getTime();
  return Number.isFinite(time) ? time : undefined;
}

/** The time of a part of the reply, if it's known. */
function itemAnchorTimeMs(item: ResponseContentItem): number | undefined {
  if (item.type === "tool_event") return toTimeMs(item.content.timestamp);
  if (item.type !== "tool_group") return undefined;
  return latest(item.content.tools.map(({ data }) => toTimeMs(data?.timestamp)));
}

type Anchors = readonly (number | undefined)[];

function latest(times: Anchors): number | undefined {
  const known = times.filter((time) => time !== undefined);
  return known.length > 0 ? Math.max(...known) : undefined;
}

const latestAnchorIn = (anchors: Anchors, indices: readonly number[]): number | undefined =>
  latest(indices.map((index) => anchors[index]));

const nextAnchorAfter = (anchors: Anchors, index: number): number | undefined =>
  anchors.slice(index + 1).find((time) => time !== undefined);

interface TurnTimes {
  messageTimestampMs: number;
  turnProcessingTimeMs: number;
  turnSealed: boolean;
  nowMs?: number;
}

/** The duration of each run of work, by the index of its first part. */
export function computeRunWorkedTimes(
  items: readonly ResponseContentItem[],
  groups: readonly ItemGroup[],
  { messageTimestampMs, turnProcessingTimeMs, turnSealed, nowMs = Date.now() }: TurnTimes,
): { perRunWorkedMs: Map<number, number>; hasAnchors: boolean } {
  const anchors = items.map(itemAnchorTimeMs);
  const perRunWorkedMs = new Map<number, number>();
  const last = latest(anchors);
  if (last === undefined) return { perRunWorkedMs, hasAnchors: false };

  const turnEnd = Math.max(
    last,
    messageTimestampMs,
    turnSealed ? messageTimestampMs + turnProcessingTimeMs : nowMs,
  );
  let cursor = messageTimestampMs;
  for (const { kind, startIndex, indices } of groups) {
    const anchor = latestAnchorIn(anchors, indices);
    if (kind === "thinking") {
      const end = Math.max(
        cursor,
        anchor ?? nextAnchorAfter(anchors, indices[indices.length - 1]) ?? turnEnd,
      );
      perRunWorkedMs.set(startIndex, end - cursor);
      cursor = end;
    } else cursor = Math.max(cursor, anchor ?? cursor);
  }
  return { perRunWorkedMs, hasAnchors: true };
}
