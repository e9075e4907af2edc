import type { ComponentProps } from "react";
import styles from "./Select.module.css";

/** A choice of many options, which the system shows in its own list. */
export const Select = ({ className = "", ...props }: ComponentProps<"select">) => (
  <select className={`${styles.select} ${className}`} {...props} />
);
