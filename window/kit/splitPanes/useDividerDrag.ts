import { type PointerEvent, useRef, useState } from "react";

/** A smaller movement of the pointer counts as a click. */
const DRAG_THRESHOLD_PX = 3;

interface DividerDrag {
  axis: "x" | "y";
  /** the pane's size after the pointer has moved this far; null ends the drag without a change */
  sizeAt: (distance: number) => number | null;
  onRelease: (size: number) => void;
  onClick: () => void;
}

/** Lets the user drag a divider. `size` is the pane's size during the drag. */
export function useDividerDrag({ axis, sizeAt, onRelease, onClick }: DividerDrag) {
  const start = useRef<number>(null);
  const [size, setSize] = useState<number>();
  const position = (event: PointerEvent) => (axis === "x" ? event.clientX : event.clientY);

  const end = () => {
    start.current = null;
    setSize(undefined);
  };
  const handlers = {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      start.current = position(event);
    },
    onPointerMove: (event: PointerEvent) => {
      if (start.current === null) return;
      const distance = position(event) - start.current;
      if (size === undefined && Math.abs(distance) < DRAG_THRESHOLD_PX) return;
      const next = sizeAt(distance);
      if (next === null) end();
      else setSize(next);
    },
    onPointerUp: () => {
      if (start.current === null) return;
      if (size === undefined) onClick();
      else onRelease(size);
      end();
    },
    onPointerCancel: end,
  };
  return { size, handlers };
}
