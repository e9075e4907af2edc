import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { getEditableGroupName } from "../../../chat";
import { isCommitEnterKey } from "../../../kit";
import styles from "./GroupNameField.module.css";

interface GroupNameFieldProps extends ComponentProps<"input"> {
  groupName: string;
  /** called only if the name has changed and isn't empty */
  onRename: (name: string) => void;
  /** called after Enter or Escape */
  onDone: () => void;
}

/** Enter or leaving the field saves the new name, Escape keeps the old one. */
export function GroupNameField({ groupName, onRename, onDone, ...props }: GroupNameFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);
  const startText = getEditableGroupName(groupName);
  const rename = (text: string) => {
    if (text && text !== groupName) onRename(text);
  };
  return (
    <input
      {...props}
      ref={field}
      className={styles.field}
      defaultValue={startText}
      onClick={(event) => event.stopPropagation()}
      onBlur={(event) => {
        rename(event.currentTarget.value.trim());
        props.onBlur?.(event);
      }}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key === "Escape") event.currentTarget.value = startText;
        else if (isCommitEnterKey(event)) rename(event.currentTarget.value.trim());
        else return;
        event.preventDefault();
        onDone();
      }}
    />
  );
}
