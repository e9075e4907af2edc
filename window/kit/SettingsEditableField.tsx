import { type CSSProperties, useRef, useState } from "react";
import { PencilIcon } from "./icons";
import { isCommitEnterKey } from "./isCommitEnterKey";
import { Input } from "./layout";
import styles from "./SettingsEditableField.module.css";

interface SettingsEditableFieldProps {
  value: string;
  onChange: (value: string) => void;
  type?: string;
  placeholder?: string;
  style?: CSSProperties;
}

/** A text that becomes editable on a click. Enter or leaving the field saves it, Escape restores the old text. */
export function SettingsEditableField({
  value,
  onChange,
  placeholder,
  style,
  type,
}: SettingsEditableFieldProps) {
  const [stage, setStage] = useState<"text" | "editing" | "textAfterKey">("text");
  const isDone = useRef(false);
  const finish = (text: string, next: typeof stage) => {
    // Some browsers send a blur event when a focused field is removed, so this can be called twice.
    if (isDone.current) return;
    isDone.current = true;
    if (text !== value) onChange(text);
    setStage(next);
  };

  if (stage !== "editing")
    return (
      <button
        type="button"
        // biome-ignore lint/a11y/noAutofocus: a user who ended the editing with a key continues from here
        autoFocus={stage === "textAfterKey"}
        className={styles.text}
        style={style}
        onClick={() => {
          isDone.current = false;
          setStage("editing");
        }}
      >
        <span className={styles.value}>{value || placeholder}</span>
        <PencilIcon size={12} />
      </button>
    );
  return (
    <Input
      autoFocus
      type={type}
      aria-label={placeholder}
      placeholder={placeholder}
      defaultValue={value}
      style={style}
      onFocus={(event) => event.target.select()}
      onBlur={(event) => finish(event.target.value, "text")}
      onKeyDown={(event) => {
        const isCommit = isCommitEnterKey(event);
        if (!isCommit && event.key !== "Escape") return;
        // Otherwise the key would also press the button that replaces the field.
        event.preventDefault();
        if (isCommit) return finish(event.currentTarget.value, "textAfterKey");
        // Otherwise Escape would close the settings too.
        event.stopPropagation();
        finish(value, "textAfterKey");
      }}
    />
  );
}
