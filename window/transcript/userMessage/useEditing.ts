import { type RefObject, useEffect, useRef, useState } from "react";
import type { UserMessage } from "../../chat";
import { getErrorMessage } from "../../core";
import { useNotificationQueueStore } from "../../notices";

interface Editing {
  isEditing: boolean;
  isSaving: boolean;
  /** taken out of the new form of the message */
  removedImages: ReadonlySet<string>;
  removedFiles: ReadonlySet<string>;
  editor: RefObject<HTMLTextAreaElement | null>;
  begin(): void;
  cancel(): void;
  removeImage(src: string): void;
  removeFile(key: string): void;
  /** `store` answers whether the new form was taken */
  save(store: (text: string) => Promise<boolean>): Promise<void>;
}

const NONE: ReadonlySet<string> = new Set();

/** Changing a sent message in its place; it ends when the message itself changes. */
export function useEditing({ id }: UserMessage, text: string): Editing {
  const [isEditing, setEditing] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const [removedImages, setRemovedImages] = useState(NONE);
  const [removedFiles, setRemovedFiles] = useState(NONE);
  const editor = useRef<HTMLTextAreaElement>(null);
  const end = () => {
    setEditing(false);
    setRemovedImages(NONE);
    setRemovedFiles(NONE);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another message or text ends it
  useEffect(end, [id, text]);
  useEffect(() => {
    if (!isEditing) return;
    const row = document.querySelector(`[data-message-row="${CSS.escape(id)}"]`);
    row?.classList.add("editing-mode");
    return () => row?.classList.remove("editing-mode");
  }, [isEditing, id]);

  return {
    isEditing,
    isSaving,
    removedImages,
    removedFiles,
    editor,
    begin: () => setEditing(true),
    cancel: end,
    removeImage: (src) => setRemovedImages((removed) => new Set(removed).add(src)),
    removeFile: (key) => setRemovedFiles((removed) => new Set(removed).add(key)),
    save: async (store) => {
      if (isSaving) return;
      setSaving(true);
      try {
        if (await store(editor.current?.value ?? text)) end();
      } catch (error) {
        // What the user wrote stays in the editor.
        useNotificationQueueStore.getState().showTransientToast(getErrorMessage(error), "error");
      } finally {
        setSaving(false);
      }
    },
  };
}
