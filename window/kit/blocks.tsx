import styles from "./blocks.module.css";
import { Spinner } from "./Spinner";
import { styledElement } from "./styledElement";

export const Stack = styledElement("div", styles.stack);
/** What doesn't fit beside the others goes below. */
export const Row = styledElement("div", styles.row);
/** A remark in small, quiet type. */
export const Muted = styledElement("p", styles.muted);

export const Loading = ({ children }: { children: string }) => (
  <Row role="status">
    <Spinner size={14} />
    <Muted>{children}</Muted>
  </Row>
);
