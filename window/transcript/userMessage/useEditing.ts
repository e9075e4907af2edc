import { useEffect, useState } from "react";
import type { UserMessage } from "../../chat";
import { getHostErrorMessage, keepOverReload } from "../../core";
import { useNotificationQueueStore } from "../../notices";

/** An unfinished edit of a message. */
interface Edit {
  /** the text before the edit */
  original: string;
  text: string;
  removedImages: readonly string[];
  removedFiles: readonly string[];
}

interface Editing extends Omit<Edit, "original"> {
  isEditing: boolean;
  /** the edit was started before the message was last drawn, so the editor doesn't take the focus */
  isResumed: boolean;
  isSaving: boolean;
  begin(): void;
  cancel(): void;
  write(text: string): void;
  removeImage(src: string): void;
  removeFile(key: string): void;
  /** `store` gets the text in the editor, and returns whether it was saved */
  save(store: (typed: string) => Promise<boolean>): Promise<void>;
}

/** Unfinished edits by message id. Switching tabs removes the message from the page, but not its edit. */
const unfinished: Map<string, Edit> = new Map(keepOverReload("messageEdits", () => [...unfinished]));

/** Edits a sent message in its place. The edit ends if the message changes meanwhile. */
export function useEditing({ id }: UserMessage, original: string): Editing {
  const [begun, setBegun] = useState(() => unfinished.get(id));
  const [isResumed, setResumed] = useState(true);
  const [isSaving, setSaving] = useState(false);
  const isEditing = begun?.original === original;
  const edit = isEditing ? begun : { original, text: original, removedImages: [], removedFiles: [] };
  const change = (part: Partial<Edit>) => {
    const next = { ...edit, ...part };
    unfinished.set(id, next);
    setBegun(next);
  };
  const end = () => {
    unfinished.delete(id);
    setBegun(undefined);
  };
  useEffect(() => {
    if (!isEditing) return;
    const row = document.querySelector(`[data-message-row="${CSS.escape(id)}"]`);
    row?.classList.add("editing-mode");
    return () => row?.classList.remove("editing-mode");
  }, [isEditing, id]);

  return {
    ...edit,
    isEditing,
    isResumed,
    isSaving,
    begin: () => {
      setResumed(false);
      change({});
    },
    cancel: end,
    write: (text) => change({ text }),
    removeImage: (src) => change({ removedImages: [...edit.removedImages, src] }),
    removeFile: (key) => change({ removedFiles: [...edit.removedFiles, key] }),
    save: async (store) => {
      if (isSaving) return;
      setSaving(true);
      try {
        if (await store(edit.text)) end();
      } catch (error) {
        // The text stays in the editor.
        useNotificationQueueStore.getState().showTransientToast(getHostErrorMessage(error), "error");
      } finally {
        setSaving(false);
      }
    },
  };
}
