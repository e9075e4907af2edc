import styles from "./HiddenHeading.module.css";

/** Names a screen for those who have it read to them; the eye needs no title there. */
export const HiddenHeading = ({ as: Heading, children }: { as: "h1" | "h2"; children: string }) => (
  <Heading className={styles.heading}>{children}</Heading>
);
