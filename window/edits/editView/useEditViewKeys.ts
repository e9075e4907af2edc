import { useEffect, useRef } from "react";
import { resolvePlatform } from "../../core";
import { isOtherTarget, isOverlayTarget } from "./keyTargets";

interface EditViewKeys {
  isActive: boolean;
  /** every other key is swallowed meanwhile */
  isUndoing: boolean;
  onEscape(): void;
  /** nothing when the key isn't for an undo */
  onUndo?: () => void;
  onNewPrompt?: () => void;
}

const isUndoKey = ({ key, shiftKey, metaKey, ctrlKey }: KeyboardEvent) =>
  key.toLowerCase() === "z" && !shiftKey && (resolvePlatform() === "darwin" ? metaKey : ctrlKey);

/** The keys of the whole view. */
export function useEditViewKeys(keys: EditViewKeys): void {
  const latest = useRef(keys);
  latest.current = keys;
  const { isActive } = keys;
  useEffect(() => {
    if (!isActive) return;
    const act = (event: KeyboardEvent) => {
      if (isOverlayTarget(event.target)) return;
      const { isUndoing, onEscape, onUndo, onNewPrompt } = latest.current;
      const take = (action?: () => void) => {
        event.preventDefault();
        event.stopPropagation();
        action?.();
      };
      if (isUndoing) take();
      else if (event.key === "Escape" && !event.defaultPrevented) take(onEscape);
      else if (onUndo && isUndoKey(event) && !isOtherTarget(event.target)) take(onUndo);
      else if (onNewPrompt && event.metaKey && event.key === "i") take(onNewPrompt);
    };
    window.addEventListener("keydown", act);
    return () => window.removeEventListener("keydown", act);
  }, [isActive]);
}
