import styles from "./ReadingArea.module.css";
import { styledElement } from "./styledElement";

/** Holds a text of any length within a question, whose buttons stay in view. It's read by keyboard too. */
export const ReadingArea = styledElement("div", styles.area, { tabIndex: 0 });
