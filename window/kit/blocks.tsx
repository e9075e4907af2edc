import styles from "./blocks.module.css";
import { Spinner } from "./Spinner";
import { styledElement } from "./styledElement";

export const Stack = styledElement("div", styles.stack);
/** Elements side by side. Those that don't fit wrap to the next line. */
export const Row = styledElement("div", styles.row);
/** A note in small, pale text. */
export const Muted = styledElement("p", styles.muted);

export const Loading = ({ children }: { children: string }) => (
  <Row role="status">
    <Spinner size={14} />
    <Muted>{children}</Muted>
  </Row>
);
