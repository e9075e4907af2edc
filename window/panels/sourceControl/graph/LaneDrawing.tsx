/*
 * Draws the commit graph as one SVG per list row. CommitRowGraph gets its line paths from
 * computeLaneTransitions and PATHS, adds the lines that touch the commit itself, and puts the
 * circle on top. Lines join up across rows because they share x() for their position and meet at
 * the edges, 0 and HEIGHT.
 */
import type { ReactNode } from "react";
import { SOURCE_CONTROL_ROW_HEIGHT as HEIGHT } from "../pieces";
import styles from "./CommitGraph.module.css";
import { computeLaneTransitions, type GraphLane, type GraphRow, type LaneTransition } from "./lanes";

/**
 * Needs as many entries as LANE_COLOURS in lanes.ts (6), because colour indexes are taken modulo
 * that number.
 */
const LANE_PALETTE = [
  "var(--vantre-unifiedUi-accent)",
  "#7aa2f7",
  "#e0af68",
  "#bb9af7",
  "#7dcfff",
  "#f7768e",
];
const GAP = 11;
const MIDDLE = HEIGHT / 2;
const MOST_LANES = 8;

export const laneColor = (color: number): string => LANE_PALETTE[color];
const x = (lane: number) => GAP * (lane + 1);

/** Lanes beyond the maximum are cut off. */
export const graphWidth = (rows: GraphRow[]): number => {
  const lanes = rows.reduce(
    (most, { input, output, circleIndex }) => Math.max(most, input.length, output.length, circleIndex + 1),
    0,
  );
  // Three lanes give 11 * 4 + 6 = 50 pixels; from eight lanes on, the width stays at 105.
  return x(Math.min(lanes, MOST_LANES)) + 6;
};

/**
 * "shift" and "converge" bend to the left, so they need `to` < `from`. A shift from 1 to 0 drops
 * at 22, turns left at height 12 and goes on down at 11.
 */
const PATHS: Record<LaneTransition["kind"], (from: number, to: number) => string> = {
  through: (from) => `M${x(from)} 0V${HEIGHT}`,
  shift: (from, to) => `M${x(from)} 0V7a5 5 0 0 1 -5 5H${x(to) + 5}a5 5 0 0 0 -5 5V${HEIGHT}`,
  converge: (from, to) => `M${x(from)} 0A${GAP} ${MIDDLE} 0 0 1 ${x(from - 1)} ${MIDDLE}H${x(to)}`,
};

type Line = [path: string, color: number];

const Drawing = ({ width, lines, children }: { width: number; lines: Line[]; children?: ReactNode }) => (
  <svg className={styles.drawing} width={width} height={HEIGHT} aria-hidden="true">
    {lines.map(([path, color]) => (
      <path key={path} d={path} stroke={laneColor(color)} />
    ))}
    {children}
  </svg>
);

/** The lines beside the files of an expanded commit. */
export const PassingLanes = ({ lanes, width }: { lanes: GraphLane[]; width: number }) => (
  <Drawing width={width} lines={lanes.map(({ color }, lane) => [PATHS.through(lane, lane), color])} />
);

interface CommitRowGraphProps {
  row: GraphRow;
  parents: string[];
  isHead: boolean;
  width: number;
}

export function CommitRowGraph({ row, parents, isHead, width }: CommitRowGraphProps) {
  const { input, output, circleIndex, circleColor } = row;
  const cx = x(circleIndex);
  const lines = computeLaneTransitions(row, parents.length > 0).map(
    ({ kind, from, to, color }): Line => [PATHS[kind](from, to), color],
  );
  // A commit that no lane leads to sits right of the input lanes, so it has no line from above.
  if (input[circleIndex]) lines.push([`M${cx} 0V${MIDDLE}`, input[circleIndex].color]);
  if (parents.length > 0) lines.push([`M${cx} ${MIDDLE}V${HEIGHT}`, circleColor]);
  for (const parent of parents.slice(1)) {
    // The last match is the lane this merge added; an earlier lane may lead to the same parent.
    const lane = output.findLastIndex(({ id }) => id === parent);
    lines.push([
      `M${cx} ${MIDDLE}H${x(lane - 1)}A${GAP} ${MIDDLE} 0 0 1 ${x(lane)} ${HEIGHT}`,
      output[lane].color,
    ]);
  }
  const colour = laneColor(circleColor);
  // HEAD gets a ring with a dot, another merge only a ring, and other commits only a dot.
  const isMerge = parents.length > 1;
  return (
    <Drawing width={width} lines={lines}>
      {(isHead || isMerge) && (
        <circle className={styles.ring} cx={cx} cy={MIDDLE} r={isHead ? 6 : 4} stroke={colour} />
      )}
      {(isHead || !isMerge) && <circle cx={cx} cy={MIDDLE} r={isHead ? 2.5 : 3.2} fill={colour} />}
    </Drawing>
  );
}
