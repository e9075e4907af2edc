/*
 * Draws an image at its natural size and moves it with the pointer. A press stores the starting
 * point and the limits in a ref, each move works out the offset from them, and a release clears
 * them. The offset itself is state and stays, so the next drag goes on from there.
 */
import { type PointerEvent, useRef, useState } from "react";
import styles from "./MediaView.module.css";

interface Drag {
  /** the pointer's position minus the image's offset at that time */
  startX: number;
  startY: number;
  /** how far the image may move from the centre */
  limitX: number;
  limitY: number;
}

/**
 * With a limit of 0 the result is 0, so the image doesn't move along a side that fits the view.
 */
const clamp = (value: number, limit: number) => Math.max(-limit, Math.min(limit, value));

/** A picture in its original size. If it's larger than the view, it can be dragged. */
export function PannedImage({ src, onError }: { src: string; onError: () => void }) {
  const image = useRef<HTMLImageElement>(null);
  const drag = useRef<Drag | null>(null);
  const [pan, setPan] = useState({ x: 0, y: 0 });
  const [isDragging, setDragging] = useState(false);

  const press = (event: PointerEvent<HTMLDivElement>) => {
    const view = event.currentTarget;
    // Once captured, the pointer's moves and its release arrive here even when it has left the
    // view.
    view.setPointerCapture(event.pointerId);
    const { naturalWidth = 0, naturalHeight = 0 } = image.current ?? {};
    // An image 1000 wide in a view 600 wide may move 200 either way. Pressed at 350 with an offset
    // of 50, `startX` is 300. A move to 600 then gives 300, which is cut to 200.
    drag.current = {
      startX: event.clientX - pan.x,
      startY: event.clientY - pan.y,
      limitX: Math.max(0, (naturalWidth - view.clientWidth) / 2),
      limitY: Math.max(0, (naturalHeight - view.clientHeight) / 2),
    };
    setDragging(true);
  };
  const release = () => {
    drag.current = null;
    setDragging(false);
  };
  return (
    <div
      className={styles.viewport}
      data-dragging={isDragging || undefined}
      onPointerDown={press}
      onPointerMove={({ clientX, clientY }) => {
        // Moves also arrive when no button is pressed.
        if (!drag.current) return;
        const { startX, startY, limitX, limitY } = drag.current;
        setPan({ x: clamp(clientX - startX, limitX), y: clamp(clientY - startY, limitY) });
      }}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <img
        ref={image}
        src={src}
        alt=""
        draggable={false}
        style={{ translate: `${pan.x}px ${pan.y}px` }}
        onError={onError}
      />
    </div>
  );
}
