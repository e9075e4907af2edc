import { type RefObject, useEffect } from "react";

/** Focuses a field that has just appeared. When it goes, a lost focus returns to where it was before. */
export function useFieldFocus(field: RefObject<HTMLInputElement | null>): void {
  useEffect(() => {
    const before = document.activeElement;
    field.current?.focus();
    return () => {
      if (document.activeElement === document.body && before instanceof HTMLElement)
        before.focus({ preventScroll: true });
    };
  }, [field]);
}
