import { type FocusEvent, type KeyboardEvent, useRef } from "react";

const isBack = ({ key, shiftKey }: KeyboardEvent): boolean => key === "Tab" && shiftKey;

/**
 * In the editor, Shift+Tab steps through the permission modes. Somebody who has just come there by that key is
 * on the way to the chat above, and must neither be held up nor give the agent more rights in passing.
 */
export function usePassingBack() {
  const isPassing = useRef(false);
  const stop = () => {
    isPassing.current = false;
  };
  return {
    /** for the whole composer; they hear of a key after the editor */
    handlers: {
      onKeyDown: (event: KeyboardEvent) => {
        if (event.key !== "Shift") isPassing.current = isBack(event) && !event.defaultPrevented;
      },
      onPointerDown: stop,
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
        if (!currentTarget.contains(relatedTarget)) stop();
      },
    },
    goesOn: (event: KeyboardEvent): boolean => isPassing.current && isBack(event),
  };
}
