const GAP = 6;
const MARGIN = 8;
const MIN_WIDTH = 360;
const HEIGHTS = { min: 180, max: 420 };

type Trigger = Pick<DOMRect, "top" | "bottom" | "right" | "width">;

export interface ListPlace {
  left: number;
  width: number;
  maxHeight: number;
  /** distances from the window's edges; one of them is set */
  top?: number;
  bottom?: number;
}

/** On the side of the trigger with more room, ending at its right edge, and always inside the window. */
export function placeList(trigger: Trigger, windowSize: { width: number; height: number }): ListPlace {
  const above = trigger.top - GAP - MARGIN;
  const below = windowSize.height - trigger.bottom - GAP - MARGIN;
  const width = Math.max(MIN_WIDTH, trigger.width);
  return {
    left: Math.min(
      Math.max(MARGIN, trigger.right - width),
      Math.max(MARGIN, windowSize.width - width - MARGIN),
    ),
    width,
    maxHeight: Math.min(Math.max(Math.max(above, below), HEIGHTS.min), HEIGHTS.max),
    ...(above >= below ? { bottom: windowSize.height - trigger.top + GAP } : { top: trigger.bottom + GAP }),
  };
}
