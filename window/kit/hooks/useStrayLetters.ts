import { type RefObject, useEffect, useRef } from "react";
import { isKeyForSurface, isText } from "../../keyboard";

/** Elements that use letters themselves, to search or to choose. */
const TAKES_LETTERS = "[role=tree], [role=listbox], [role=menu], [role=grid], [role=application], iframe";

/** Keys that move the focus. */
const MOVES = /^(Tab|Enter|Arrow.*)$/;

interface WritingPlace {
  focus(): void;
  /** Whether the user has begun to write there. */
  hasBegun(): boolean;
  /** Letters that follow other keys stay out, since they may have been meant as shortcuts. */
  onlyAfterClick?: boolean;
}

/**
 * Moves the focus to the text of the active pane when the user types outside of any field. So they can go on
 * writing after clicking anywhere. Without `place`, nothing is moved. `area` is the view around the text.
 */
export function useStrayLetters(
  area: RefObject<HTMLElement | null>,
  place: WritingPlace | false | null | undefined,
): void {
  const latest = useRef(place);
  latest.current = place;
  const isListening = Boolean(place);
  useEffect(() => {
    if (!isListening) return;
    let isByKeyboard = false;
    const noteClick = () => {
      isByKeyboard = false;
    };
    const lead = (event: KeyboardEvent) => {
      const { target, key, ctrlKey, metaKey, altKey, defaultPrevented } = event;
      if (MOVES.test(key) || defaultPrevented) isByKeyboard = true;
      const isStray = !defaultPrevented && !isKeyForSurface() && !isText(document.activeElement);
      const isTyped = (key.length === 1 || key === "Dead") && !ctrlKey && !metaKey && !altKey;
      if (!latest.current || !isStray || !isTyped || !area.current?.offsetParent) return;
      if (!(target instanceof Element) || target.closest(TAKES_LETTERS)) return;
      const { focus, hasBegun, onlyAfterClick } = latest.current;
      if (onlyAfterClick && isByKeyboard) return;
      // The space bar presses a button that was reached by keyboard, and scrolls the page if nothing has the focus.
      // After a click it types a space, if the click was beside the text or the user has begun to write.
      const isClicked = !isByKeyboard && !target.closest("[data-asks]");
      const goesOn = (isClicked || target === document.body) && hasBegun();
      if (key === " " && !goesOn && !(isClicked && area.current.contains(target))) return;
      focus();
    };
    window.addEventListener("pointerdown", noteClick, true);
    window.addEventListener("keydown", lead);
    return () => {
      window.removeEventListener("pointerdown", noteClick, true);
      window.removeEventListener("keydown", lead);
    };
  }, [area, isListening]);
}
