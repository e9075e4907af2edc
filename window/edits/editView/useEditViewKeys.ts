import { useEffect, useRef } from "react";
import { isKeyForSurface, isKeyForText, useShortcut } from "../../keyboard";

interface EditViewKeys {
  isActive: boolean;
  /** every other key is swallowed meanwhile */
  isUndoing: boolean;
  onEscape(): void;
  /** nothing when the key isn't for an undo */
  onUndo?: () => void;
}

/** The keys of the whole view. */
export function useEditViewKeys(keys: EditViewKeys): void {
  const latest = useRef(keys);
  latest.current = keys;
  const { isActive, onUndo } = keys;
  useShortcut("undo", isActive && onUndo && ((event) => !isKeyForText(event) && onUndo()));
  useEffect(() => {
    if (!isActive) return;
    const act = (event: KeyboardEvent) => {
      const { isUndoing, onEscape } = latest.current;
      if (isKeyForSurface() || !(isUndoing || (event.key === "Escape" && !event.defaultPrevented))) return;
      event.preventDefault();
      event.stopPropagation();
      if (!isUndoing) onEscape();
    };
    window.addEventListener("keydown", act);
    return () => window.removeEventListener("keydown", act);
  }, [isActive]);
}
