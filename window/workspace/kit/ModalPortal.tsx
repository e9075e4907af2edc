import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { ModalOverlay } from "./ModalElements";
import { useModalFocusTrap } from "./useModalFocusTrap";

interface ModalPortalProps extends Omit<ComponentProps<"div">, "onClick"> {
  /** Escape, or a click that begins and ends on the dimmed area */
  onCancel?: () => void;
}

/** Dims the window and puts a dialog over it, which holds the keyboard until it is gone. */
export function ModalPortal({ onCancel, ...props }: ModalPortalProps) {
  const overlay = useRef<HTMLDivElement>(null);
  const pressedOutside = useRef(false);
  const handleKeys = useModalFocusTrap(overlay, () => onCancel?.());

  useLayoutEffect(() => {
    const before = document.activeElement;
    if (!overlay.current?.contains(before)) overlay.current?.focus();
    return () => {
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);

  return createPortal(
    <ModalOverlay
      ref={overlay}
      tabIndex={-1}
      onKeyDown={handleKeys}
      onPointerDown={(event) => {
        pressedOutside.current = event.target === event.currentTarget;
      }}
      onClick={(event) => {
        if (pressedOutside.current && event.target === event.currentTarget) onCancel?.();
      }}
      {...props}
    />,
    document.body,
  );
}
