import styles from "./PanelHeader.module.css";
import { styledElement } from "./styledElement";

/** The header of a side panel or one of its sections: a heading, followed by buttons. */
export const PanelHeader = styledElement("header", styles.header);
