import type { PaneNode, SplitDirection } from "../../core";

/** A length as a share of the area, from 0 to 1, plus a number of pixels. */
interface SplitLength {
  pct: number;
  px: number;
}

interface SplitRect {
  left: SplitLength;
  top: SplitLength;
  width: SplitLength;
  height: SplitLength;
}

export interface SplitDivider {
  splitId: string;
  direction: SplitDirection;
  bounds: SplitRect;
  /** the width or height that the divider divides */
  splitSize: SplitLength;
  ratio: number;
}

const WHOLE_AREA: SplitRect = {
  left: { pct: 0, px: 0 },
  top: { pct: 0, px: 0 },
  width: { pct: 1, px: 0 },
  height: { pct: 1, px: 0 },
};

/** Half of a divider's thickness. Each of its two neighbours is smaller by this. */
const HALF_DIVIDER_PX = 4;

const part = ({ pct, px }: SplitLength, ratio: number, pixels: number): SplitLength => ({
  pct: pct * ratio,
  px: px * ratio + pixels,
});
const sum = (a: SplitLength, b: SplitLength): SplitLength => ({ pct: a.pct + b.pct, px: a.px + b.px });

/** Computes the position of every pane and divider. They are all siblings in the DOM, so a split moves no element. */
export function layoutSplitTree(
  node: PaneNode,
  area: SplitRect = WHOLE_AREA,
  leaves = new Map<string, SplitRect>(),
  dividers: SplitDivider[] = [],
): { leaves: Map<string, SplitRect>; dividers: SplitDivider[] } {
  if (node.type === "leaf") {
    leaves.set(node.id, area);
    return { leaves, dividers };
  }
  const { id: splitId, direction, ratio } = node;
  const [offset, size] =
    direction === "vertical" ? (["left", "width"] as const) : (["top", "height"] as const);
  const line = (pixels: number) => sum(area[offset], part(area[size], ratio, pixels));
  const bounds = {
    ...area,
    [offset]: line(-HALF_DIVIDER_PX),
    [size]: { pct: 0, px: 2 * HALF_DIVIDER_PX },
  };
  dividers.push({ splitId, direction, ratio, bounds, splitSize: area[size] });
  layoutSplitTree(
    node.first,
    { ...area, [size]: part(area[size], ratio, -HALF_DIVIDER_PX) },
    leaves,
    dividers,
  );
  layoutSplitTree(
    node.second,
    { ...area, [offset]: line(HALF_DIVIDER_PX), [size]: part(area[size], 1 - ratio, -HALF_DIVIDER_PX) },
    leaves,
    dividers,
  );
  return { leaves, dividers };
}

const toCss = ({ pct, px }: SplitLength): string => {
  if (pct === 0) return `${px}px`;
  return px === 0 ? `${pct * 100}%` : `calc(${pct * 100}% + ${px}px)`;
};

export const rectStyle = ({ left, top, width, height }: SplitRect) => ({
  left: toCss(left),
  top: toCss(top),
  width: toCss(width),
  height: toCss(height),
});
