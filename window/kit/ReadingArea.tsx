import styles from "./ReadingArea.module.css";
import { styledElement } from "./styledElement";

/** A scrolling area for a long text in a question, so that the buttons stay visible. It can get the focus. */
export const ReadingArea = styledElement("div", styles.area, { tabIndex: 0 });
