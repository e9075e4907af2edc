import { type RefObject, useEffect } from "react";
import { promptInputStore } from "../../chat";
import { isKeyForSurface, isText } from "../../keyboard";
import { useIsActivePane } from "../../transcript";
import type { ComposerPlace } from "./composerContext";

/** They search or choose by the letter that is pressed. */
const TAKES_LETTERS = "[role=tree], [role=listbox], [role=menu], [role=grid], [role=application], iframe";

/** They lead to another control. */
const MOVES = /^(Tab|Enter|Arrow.*)$/;

/**
 * What is typed arrives: letters that no field takes go to the message field of the chat in front. So the user can
 * write on after any click, as the caret in the empty field says.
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
      // Whoever reached a button by keyboard presses it with the space bar; after a click, that is only a space.
      const isClicked = composer.current.contains(target) && !isByKeyboard && !target.closest("[data-asks]");
      // It scrolls the page where nothing has the keyboard, but not for somebody in the middle of a sentence.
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
