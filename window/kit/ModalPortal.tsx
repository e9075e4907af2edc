import { type ComponentProps, type RefObject, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { useBorrowedFocus } from "./hooks/useBorrowedFocus";
import { useCapturedKeys } from "./hooks/useCapturedKeys";
import { useModalFocusTrap } from "./hooks/useModalFocusTrap";
import { ModalOverlay } from "./ModalElements";

interface ModalPortalProps extends Omit<ComponentProps<"div">, "onClick"> {
  /**
   * called on Escape, and on a click that starts and ends on the dimmed area. Once the user has typed something into the
   * dialog, only Escape counts: a stray click shouldn't cost their text.
   */
  onCancel?: () => void;
}

/** Shows a dialog over the dimmed window. The focus stays in the dialog until it closes. */
export function ModalPortal({ onCancel, ...props }: ModalPortalProps) {
  const overlay = useRef<HTMLDivElement>(null);
  const pressedOutside = useRef(false);
  const hasText = useRef(false);
  const handleKeys = useModalFocusTrap(overlay, () => onCancel?.());

  useBorrowedFocus(overlay);
  useKeysAfterLostFocus(overlay, () => onCancel?.());

  return createPortal(
    <ModalOverlay
      ref={overlay}
      tabIndex={-1}
      onKeyDown={handleKeys}
      onInput={({ target }) => {
        hasText.current ||= (target as HTMLElement).matches("form *, textarea");
      }}
      onPointerDown={(event) => {
        pressedOutside.current = event.target === event.currentTarget && !hasText.current;
      }}
      onClick={(event) => {
        if (pressedOutside.current && event.target === event.currentTarget) onCancel?.();
      }}
      {...props}
    />,
    document.body,
  );
}

/** Keeps Escape and Tab working when the focused control is removed or disabled, and the page gets the focus. */
function useKeysAfterLostFocus(overlay: RefObject<HTMLElement | null>, onEscape: () => void): void {
  const hadFocus = useRef(true);
  const isTabbing = useRef(false);

  useEffect(() => {
    const follow = ({ target }: FocusEvent) => {
      const comesBack = isTabbing.current;
      isTabbing.current = false;
      hadFocus.current = overlay.current?.contains(target as Node) ?? false;
      if (comesBack && !hadFocus.current) overlay.current?.focus();
    };
    document.addEventListener("focusin", follow);
    return () => document.removeEventListener("focusin", follow);
  }, [overlay]);

  useCapturedKeys((event) => {
    if (event.target !== document.body || !hadFocus.current) return;
    isTabbing.current = event.key === "Tab";
    if (event.key !== "Escape") return;
    event.stopPropagation();
    onEscape();
  });
}
