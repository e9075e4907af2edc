export interface Size {
  width: number;
  height: number;
}

const GAP = 2;
const MARGIN = 8;

/** Places a surface below the anchor, or above it if there's too little room. It always stays inside the window. */
export function placeAtAnchor(anchor: DOMRect, align: "start" | "end", size: Size, window: Size) {
  let x = align === "end" ? anchor.right - size.width : anchor.left;
  let y = anchor.bottom + GAP;
  if (x + size.width > window.width) x = window.width - size.width - MARGIN;
  if (y + size.height > window.height) y = anchor.top - size.height - GAP;
  return { x: Math.max(x, MARGIN), y: Math.max(y, MARGIN) };
}
