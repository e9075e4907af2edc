import { type ComponentProps, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useBorrowedFocus } from "./hooks/useBorrowedFocus";
import { useCapturedKeys } from "./hooks/useCapturedKeys";
import { useModalFocusTrap } from "./hooks/useModalFocusTrap";
import styles from "./Popover.module.css";
import { placeAtAnchor } from "./placeAtAnchor";
import { zIndexLayers } from "./zIndexLayers";

export interface PopoverProps extends ComponentProps<"div"> {
  /** the rectangle of the element that opened it; at the pointer, a rectangle without size */
  anchorRect: DOMRect;
  /** whether the left edges of the opener and the popover are aligned, or the right ones */
  align?: "start" | "end";
  onClose: () => void;
}

/**
 * A surface over the window, beside the element that opened it. It takes the focus, and returns it when it
 * closes. It closes on Escape, a click outside, a resize, or when the user scrolls. It stays open if the page
 * only moves because its content got shorter. The parent shows it as long as there is an anchor rectangle.
 */
export function Popover({ anchorRect, align = "end", onClose, className = "", ...props }: PopoverProps) {
  const surface = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  const [place, setPlace] = useState({
    x: align === "end" ? anchorRect.right : anchorRect.left,
    y: anchorRect.bottom,
  });

  useLayoutEffect(() => {
    const { innerWidth: width, innerHeight: height } = window;
    if (surface.current)
      setPlace(placeAtAnchor(anchorRect, align, surface.current.getBoundingClientRect(), { width, height }));
  }, [anchorRect, align]);

  useBorrowedFocus(surface);
  const holdFocus = useModalFocusTrap(surface, onClose);

  useLayoutEffect(() => {
    const closeUnlessInside = (event: Event) => {
      if (!surface.current?.contains(event.target as Node | null)) close.current();
    };
    const closeNow = () => close.current();
    window.addEventListener("wheel", closeUnlessInside, { capture: true, passive: true });
    window.addEventListener("touchmove", closeUnlessInside, { capture: true, passive: true });
    window.addEventListener("resize", closeNow);
    return () => {
      window.removeEventListener("wheel", closeUnlessInside, true);
      window.removeEventListener("touchmove", closeUnlessInside, true);
      window.removeEventListener("resize", closeNow);
    };
  }, []);

  useCapturedKeys((event) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  });

  return createPortal(
    <>
      <div
        aria-hidden="true"
        className={styles.outside}
        style={{ zIndex: zIndexLayers.contextMenuOverlay }}
        onClick={onClose}
        onContextMenu={(event) => {
          event.preventDefault();
          onClose();
        }}
      />
      <div
        ref={surface}
        tabIndex={-1}
        onKeyDownCapture={holdFocus}
        className={`${styles.surface} ${className}`}
        style={{ left: place.x, top: place.y, zIndex: zIndexLayers.contextMenu }}
        {...props}
      />
    </>,
    document.body,
  );
}
