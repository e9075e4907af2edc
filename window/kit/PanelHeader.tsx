import styles from "./PanelHeader.module.css";
import { styledElement } from "./styledElement";

/** The head of a side panel or of a section in it: a heading, then its controls. */
export const PanelHeader = styledElement("header", styles.header);
