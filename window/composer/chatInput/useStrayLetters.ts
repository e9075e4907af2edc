import { type RefObject, useEffect } from "react";
import { promptInputStore } from "../../chat";
import { isKeyForSurface, isText } from "../../keyboard";
import { useIsActivePane } from "../../transcript";
import type { ComposerPlace } from "./composerContext";

/** Elements that use letters themselves, to search or to choose. */
const TAKES_LETTERS = "[role=tree], [role=listbox], [role=menu], [role=grid], [role=application], iframe";

/** Keys that move the focus. */
const MOVES = /^(Tab|Enter|Arrow.*)$/;

/**
 * Moves the focus to the active chat's editor when the user types outside of any field. So they can go on
 * writing after clicking anywhere, as the caret drawn in the empty editor suggests.
 */
export function useStrayLetters(
  { chatId, editor }: Pick<ComposerPlace, "chatId" | "editor">,
  composer: RefObject<HTMLElement | null>,
): void {
  const isActivePane = useIsActivePane();
  useEffect(() => {
    if (!isActivePane) return;
    let isByKeyboard = false;
    const noteClick = () => {
      isByKeyboard = false;
    };
    const lead = (event: KeyboardEvent) => {
      const { target, key, ctrlKey, metaKey, altKey } = event;
      if (MOVES.test(key)) isByKeyboard = true;
      const isStray = !event.defaultPrevented && !isKeyForSurface() && !isText(document.activeElement);
      const isTyped = (key.length === 1 || key === "Dead") && !ctrlKey && !metaKey && !altKey;
      if (!isStray || !isTyped || !composer.current?.offsetParent) return;
      if (!(target instanceof Element) || target.closest(TAKES_LETTERS)) return;
      // The space bar presses a button that was reached by keyboard. After a click it only types a space.
      const isClicked = composer.current.contains(target) && !isByKeyboard && !target.closest("[data-asks]");
      // If nothing has the focus, the space bar scrolls the page, unless the user has begun a message.
      const goesOn = target === document.body && promptInputStore.getState().getInput(chatId).text !== "";
      if (key === " " && !isClicked && !goesOn) return;
      editor.current?.focusEnd();
    };
    window.addEventListener("pointerdown", noteClick, true);
    window.addEventListener("keydown", lead);
    return () => {
      window.removeEventListener("pointerdown", noteClick, true);
      window.removeEventListener("keydown", lead);
    };
  }, [chatId, editor, composer, isActivePane]);
}
