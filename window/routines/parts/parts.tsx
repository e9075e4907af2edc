/*
 * Small pieces of markup shared by the routines views, without state or data of their own.
 */
import type { ReactNode } from "react";
import { ArrowLeftIcon, Button, type ButtonProps, InfoIcon, styledElement, takeLostFocus } from "../../kit";
import styles from "./parts.module.css";

export const Card = styledElement("div", styles.card);
export const SectionLabel = styledElement("h3", styles.label);
/**
 * `aria-hidden` keeps it out of what screen readers announce.
 */
export const Skeleton = styledElement("div", styles.skeleton, { "aria-hidden": true });

/** One line, cut where it doesn't fit. */
export const Cut = ({ children }: { children: ReactNode }) => <span className={styles.cut}>{children}</span>;

export const InfoLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.note}>
    <InfoIcon size={14} />
    <span>{children}</span>
  </p>
);

/**
 * `props` is spread last, so a caller's `variant` replaces the one here, and a caller's
 * `className` replaces `styles.back` as a whole instead of being added to it.
 */
export const BackLink = ({ children, ...props }: ButtonProps) => (
  <Button ref={takeLostFocus} variant="quiet" className={styles.back} {...props}>
    <ArrowLeftIcon size={14} />
    {children}
  </Button>
);
