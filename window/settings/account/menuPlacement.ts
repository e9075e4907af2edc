const MARGIN = 12;
const MOST = 320;
const LEAST = 96;

export interface MenuPlacement {
  dropsUp: boolean;
  maxHeight: number;
}

/** On which side of its trigger the account menu opens, and how much of it shows before it scrolls. */
export function placeAccountMenu(
  trigger: Pick<DOMRect, "top" | "bottom">,
  windowHeight: number,
): MenuPlacement {
  const below = windowHeight - trigger.bottom - MARGIN;
  const above = trigger.top - MARGIN;
  const dropsUp = below < MOST && above > below;
  return { dropsUp, maxHeight: Math.min(MOST, Math.max(LEAST, dropsUp ? above : below)) };
}
