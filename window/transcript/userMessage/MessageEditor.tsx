/*
 * Draws the text area in which a sent message is edited. The text belongs to the caller: typing
 * goes out through onWrite and comes back as a prop, and the keyboard shortcuts only call onSave
 * or onCancel.
 */
import { useEffect, useRef } from "react";
import { useTranslation } from "../../i18n";
import styles from "./UserMessage.module.css";

interface MessageEditorProps {
  text: string;
  takesKeyboard: boolean;
  isSaving: boolean;
  onWrite(text: string): void;
  onSave(): void;
  onCancel(): void;
}

export function MessageEditor({ text, takesKeyboard, isSaving, ...on }: MessageEditorProps) {
  const { t } = useTranslation();
  const editor = useRef<HTMLTextAreaElement>(null);
  // Moving the start of the selection to the end puts the caret behind the existing text. The
  // effect doesn't depend on the text, so typing doesn't move the caret.
  useEffect(() => {
    if (!takesKeyboard || !editor.current) return;
    editor.current.focus();
    editor.current.selectionStart = editor.current.value.length;
  }, [takesKeyboard]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div role="group" aria-label={t("chat:message.editArea")} className={styles.editArea}>
      <textarea
        ref={editor}
        dir="auto"
        className={styles.editor}
        aria-label={t("chat:message.editText")}
        placeholder={t("chat:message.editPlaceholder")}
        value={text}
        readOnly={isSaving}
        onChange={(event) => on.onWrite(event.target.value)}
        onKeyDown={(event) => {
          // Shift+Enter still makes a new line, and an Enter that confirms an input method's
          // suggestion doesn't save half-composed text.
          const isSave = event.key === "Enter" && !event.shiftKey && !event.nativeEvent.isComposing;
          if (!isSave && event.key !== "Escape") return;
          event.preventDefault();
          event.stopPropagation();
          if (isSave) on.onSave();
          else on.onCancel();
        }}
      />
    </div>
  );
}
