/*
 * Wraps a dock list as a tab panel, tied to its tab through `labelledBy`.
 */
import type { ReactNode } from "react";
import styles from "./Dock.module.css";

export const DockPanel = (props: { id: string; labelledBy: string; children: ReactNode }) => (
  <div role="tabpanel" id={props.id} aria-labelledby={props.labelledBy}>
    <ul className={styles.panel}>{props.children}</ul>
  </div>
);
