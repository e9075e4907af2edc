import type { ComponentProps, KeyboardEvent } from "react";
import { isCommitEnterKey } from "../../kit";
import styles from "./answering.module.css";

interface AnswerFieldProps extends ComponentProps<"textarea"> {
  onEnter(event: KeyboardEvent): void;
}

/** Whoever comes back to a begun answer goes on at its end. */
const caretToEnd = (field: HTMLTextAreaElement | null) => {
  if (field) field.selectionStart = field.value.length;
};

/** The field for an answer in the user's own words. Enter confirms it, and Shift+Enter begins a new line. */
export const AnswerField = ({ onEnter, onKeyDown, ...field }: AnswerFieldProps) => (
  <textarea
    ref={caretToEnd}
    rows={1}
    dir="auto"
    {...field}
    className={styles.field}
    onKeyDown={(event) => {
      if (event.key !== "Enter") return onKeyDown?.(event);
      event.stopPropagation();
      if (event.shiftKey || !isCommitEnterKey(event)) return;
      event.preventDefault();
      onEnter(event);
    }}
  />
);
