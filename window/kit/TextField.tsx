import { styledElement } from "./styledElement";
import styles from "./TextField.module.css";

/** The text fields of a form. In a row of the settings, use the underlined `Input` instead. */
export const TextInput = styledElement("input", `${styles.field} ${styles.line}`);
export const TextArea = styledElement("textarea", `${styles.field} ${styles.area}`);
