import type { ComponentProps } from "react";
import styles from "./Select.module.css";

/** A choice between many options, shown in the browser's own list. */
export const Select = ({ className = "", ...props }: ComponentProps<"select">) => (
  <select className={`${styles.select} ${className}`} {...props} />
);
