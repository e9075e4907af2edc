import { useEffect, useRef } from "react";
import { isKeyForSurface, isKeyForText, useShortcut } from "../../keyboard";

interface EditViewKeys {
  isActive: boolean;
  /** whether an undo is running, during which keys outside text fields are ignored */
  isUndoing: boolean;
  onEscape(): void;
  /** undefined when the undo shortcut has nothing to do in this view */
  onUndo?: () => void;
}

export function useEditViewKeys(keys: EditViewKeys): void {
  const latest = useRef(keys);
  latest.current = keys;
  const { isActive, onUndo } = keys;
  useShortcut("undo", isActive && onUndo && ((event) => !isKeyForText(event) && onUndo()));
  useEffect(() => {
    if (!isActive) return;
    const act = (event: KeyboardEvent) => {
      const { isUndoing, onEscape } = latest.current;
      // In a text field elsewhere, Escape isn't meant for this view.
      if (isKeyForSurface() || isKeyForText(event)) return;
      if (!isUndoing && (event.key !== "Escape" || event.defaultPrevented)) return;
      event.preventDefault();
      event.stopPropagation();
      if (!isUndoing) onEscape();
    };
    window.addEventListener("keydown", act);
    return () => window.removeEventListener("keydown", act);
  }, [isActive]);
}
