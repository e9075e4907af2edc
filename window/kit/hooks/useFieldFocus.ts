import { type RefObject, useEffect } from "react";
import { beginWriting } from "../takeLostFocus";

/** Focuses a field that has just appeared. If it still has the focus when it disappears, the focus returns. */
export function useFieldFocus(field: RefObject<HTMLInputElement | null>): void {
  useEffect(() => {
    const before = document.activeElement;
    beginWriting(field.current);
    return () => {
      if (document.activeElement === document.body && before instanceof HTMLElement)
        before.focus({ preventScroll: true });
    };
  }, [field]);
}
