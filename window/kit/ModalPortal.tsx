import { type ComponentProps, useRef } from "react";
import { createPortal } from "react-dom";
import { useBorrowedFocus } from "./hooks/useBorrowedFocus";
import { useModalFocusTrap } from "./hooks/useModalFocusTrap";
import { ModalOverlay } from "./ModalElements";

interface ModalPortalProps extends Omit<ComponentProps<"div">, "onClick"> {
  /** Escape, or a click that begins and ends on the dimmed area */
  onCancel?: () => void;
}

/** Dims the window and puts a dialog over it, which holds the keyboard until it is gone. */
export function ModalPortal({ onCancel, ...props }: ModalPortalProps) {
  const overlay = useRef<HTMLDivElement>(null);
  const pressedOutside = useRef(false);
  const handleKeys = useModalFocusTrap(overlay, () => onCancel?.());

  useBorrowedFocus(overlay);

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
