import { styledElement } from "./styledElement";
import styles from "./TextField.module.css";

/** The fields of a form. A row of the settings has the underlined `Input` instead. */
export const TextInput = styledElement("input", `${styles.field} ${styles.line}`);
export const TextArea = styledElement("textarea", `${styles.field} ${styles.area}`);
