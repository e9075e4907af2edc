import type { ReactNode } from "react";
import { CheckIcon, MinusIcon } from "../../kit";
import styles from "./FileSearch.module.css";
import { toggleResults } from "./toggleResults";

interface ResultCheckboxProps {
  paths: string[];
  state: "all" | "some" | "none";
  /** shown beside the box, and also clickable */
  children?: ReactNode;
  label?: string;
}

const SIGNS = { all: <CheckIcon size={10} />, some: <MinusIcon size={10} />, none: "" };

/** Shows whether the files are selected for the chat, and selects them. */
export const ResultCheckbox = ({ paths, state, children, label }: ResultCheckboxProps) => (
  // biome-ignore lint/a11y/useSemanticElements: an input can't be half checked in its markup
  <button
    type="button"
    role="checkbox"
    aria-checked={state === "some" ? "mixed" : state === "all"}
    aria-label={label}
    className={styles.check}
    onClick={(event) => {
      event.stopPropagation();
      toggleResults(paths);
    }}
  >
    <span className={styles.box}>{SIGNS[state]}</span>
    {children}
  </button>
);
