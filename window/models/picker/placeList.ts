const GAP = 6;
const MARGIN = 8;
const MIN_WIDTH = 360;
const HEIGHTS = { min: 180, max: 420 };

type Trigger = Pick<DOMRect, "top" | "bottom" | "right" | "width">;

export interface ListPlace {
  left: number;
  width: number;
  maxHeight: number;
  /** distances from the window's edges; only one of the two is set */
  top?: number;
  bottom?: number;
}

/** Places the list above or below the trigger, where there is more room, right-aligned and inside the window. */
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
