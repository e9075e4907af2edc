import { type RefObject, useEffect } from "react";
import { useTranslation } from "../../i18n";
import styles from "./UserMessage.module.css";

interface MessageEditorProps {
  editor: RefObject<HTMLTextAreaElement | null>;
  text: string;
  isSaving: boolean;
  onSave(): void;
  onCancel(): void;
}

/** The box in which a sent message is changed. */
export function MessageEditor({ editor, text, isSaving, onSave, onCancel }: MessageEditorProps) {
  const { t } = useTranslation();
  useEffect(() => {
    editor.current?.focus();
    editor.current?.setSelectionRange(text.length, text.length);
  }, [editor, text]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div role="group" aria-label={t("chat:message.editArea")} className={styles.editArea}>
      <textarea
        ref={editor}
        dir="auto"
        className={styles.editor}
        aria-label={t("chat:message.editText")}
        placeholder={t("chat:message.editPlaceholder")}
        defaultValue={text}
        readOnly={isSaving}
        onKeyDown={(event) => {
          const isSave =
            event.key === "Enter" && (event.ctrlKey || event.metaKey) && !event.nativeEvent.isComposing;
          if (!isSave && event.key !== "Escape") return;
          event.preventDefault();
          event.stopPropagation();
          if (isSave) onSave();
          else onCancel();
        }}
      />
    </div>
  );
}
