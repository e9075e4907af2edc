import styles from "./HiddenHeading.module.css";

/** A heading for screen readers only. */
export const HiddenHeading = ({ as: Heading, children }: { as: "h1" | "h2"; children: string }) => (
  <Heading className={styles.heading}>{children}</Heading>
);
