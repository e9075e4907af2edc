/*
 * Holds the draft of a key and turns leaving the field into a write. Saving and removing share one
 * function, which empties the draft, awaits the store call and records which of the two failed.
 * Two refs carry flags between events without a render: one bars a second write while the first
 * runs, the other makes a blur after Escape skip the save.
 */
import { type ChangeEvent, type KeyboardEvent, useRef, useState } from "react";
import { useClearBraveSearchApiKey, useHasBraveSearchApiKey, useSetBraveSearchApiKey } from "../../core";
import { cleanKey, isCommitEnterKey } from "../../kit";

/**
 * The field for the web search key. The host never sends the stored key, so the field is empty until the user types. It
 * saves when it loses the focus.
 */
export function useBraveKeyField() {
  const hasKey = useHasBraveSearchApiKey();
  const storeKey = useSetBraveSearchApiKey();
  const deleteKey = useClearBraveSearchApiKey();
  const [text, setText] = useState("");
  const [isEditing, setEditing] = useState(false);
  const [error, setError] = useState<"saveApiKey" | "clearApiKey">();
  const skipsNextSave = useRef(false);
  const isBusy = useRef(false);

  const reset = () => {
    setText("");
    setEditing(false);
  };

  const change = async (write: () => Promise<unknown>, failure: "saveApiKey" | "clearApiKey") => {
    // Set before the await, so that a blur or click during the write already sees it.
    isBusy.current = true;
    setError(undefined);
    reset();
    try {
      await write();
    } catch {
      setError(failure);
    } finally {
      isBusy.current = false;
    }
  };

  const save = () => {
    if (isBusy.current) return;
    if (skipsNextSave.current) {
      // The flag counts for one blur only. Typing again clears it too.
      skipsNextSave.current = false;
      return;
    }
    if (hasKey && !isEditing) return;
    // Blanks alone leave no key. The reset then ends the editing, so the bullets of a stored key
    // return.
    const key = cleanKey(text);
    if (key) void change(() => storeKey(key), "saveApiKey");
    else reset();
  };

  return {
    isEditing,
    error,
    removeKey: () => {
      if (!isBusy.current) void change(deleteKey, "clearApiKey");
    },
    field: {
      value: text,
      onChange: (event: ChangeEvent<HTMLInputElement>) => {
        skipsNextSave.current = false;
        if (hasKey) setEditing(true);
        setText(event.target.value);
      },
      onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
        // Enter has no save of its own: losing the focus triggers `onBlur`.
        if (isCommitEnterKey(event)) event.currentTarget.blur();
        if (event.key !== "Escape" || !text) return;
        // Otherwise Escape would close the settings too.
        event.stopPropagation();
        // A ref is seen at once, even by a `save` that still holds the old text.
        skipsNextSave.current = true;
        reset();
      },
      onBlur: save,
    },
  };
}
