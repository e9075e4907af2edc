/*
 * Draws a span filled with the given colour, for group menus.
 */
import styles from "./GroupDot.module.css";

export const GroupDot = ({ color }: { color: string }) => (
  <span className={styles.dot} style={{ background: color }} />
);
