import { type FocusEvent, type KeyboardEvent, useRef } from "react";

const isBack = ({ key, shiftKey }: KeyboardEvent): boolean => key === "Tab" && shiftKey;

/**
 * In the editor, Shift+Tab switches the permission mode. But a user who has reached the editor with Shift+Tab
 * is only moving the focus through the window. The key then moves it on, and gives the agent no more rights.
 */
export function usePassingBack() {
  const isPassing = useRef(false);
  const stop = () => {
    isPassing.current = false;
  };
  return {
    /** for the composer's element, which gets each key after the editor */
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
