import type { ReactNode } from "react";
import { ArrowLeftIcon, Button, type ButtonProps, type Icon, InfoIcon, styledElement } from "../../kit";
import styles from "./parts.module.css";

export const Card = styledElement("div", styles.card);
export const SectionLabel = styledElement("h3", styles.label);
export const ErrorText = styledElement("p", styles.error);
export const Skeleton = styledElement("div", styles.skeleton, { "aria-hidden": true });

/** One line, cut where it doesn't fit. */
export const Cut = ({ children }: { children: ReactNode }) => <span className={styles.cut}>{children}</span>;

export const Chip = ({ icon: Icon, title, children }: { icon: Icon; title?: string; children: string }) => (
  <span className={styles.chip} title={title ?? children}>
    <Icon size={12} />
    <Cut>{children}</Cut>
  </span>
);

export const InfoLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.note}>
    <InfoIcon size={14} />
    <span>{children}</span>
  </p>
);

export const BackLink = ({ children, ...props }: ButtonProps) => (
  <Button variant="quiet" className={styles.back} {...props}>
    <ArrowLeftIcon size={14} />
    {children}
  </Button>
);
