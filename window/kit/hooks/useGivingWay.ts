import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isTyping, whenRested } from "../../keyboard";
import { isUserWriting } from "../takeLostFocus";
import { useSettledKeys } from "./useSettledKeys";

/**
 * For a dialog that appears by itself. It waits until the user pauses. If they go on typing, the letter still
 * goes into their text, and the dialog waits for the next pause.
 */
export function useGivingWay(isLeaving = false) {
  const [isAside, setAside] = useState(isTyping);
  const isInterrupting = useRef(isUserWriting());
  const guardKeys = useSettledKeys();
  useEffect(() => {
    if (!isAside || isLeaving) return;
    let isWanted = true;
    void whenRested().then(() => {
      if (!isWanted) return;
      isInterrupting.current ||= isUserWriting();
      setAside(false);
    });
    return () => {
      isWanted = false;
    };
  }, [isAside, isLeaving]);

  const turnTo = () => {
    isInterrupting.current = false;
  };
  const handlers = {
    onPointerDownCapture: turnTo,
    onKeyDownCapture(event: KeyboardEvent): void {
      const { key, ctrlKey, metaKey, altKey } = event;
      if (key === "Tab") turnTo();
      const isLetter = key.length === 1 && !ctrlKey && !metaKey && !altKey;
      // Done at once, so that the text has the focus again before the browser inserts the letter.
      if (isLetter && isInterrupting.current) flushSync(() => setAside(true));
      else guardKeys(event);
    },
  };
  return { isAside, handlers };
}
