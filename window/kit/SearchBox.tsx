import type { ComponentProps } from "react";
import { SearchIcon } from "./icons";
import styles from "./SearchBox.module.css";

/** A page's search field. Its children stand at its end: a button that clears it. */
export const SearchBox = ({ label, children, ...props }: ComponentProps<"input"> & { label: string }) => (
  <div className={styles.box}>
    <SearchIcon size={14} />
    <input aria-label={label} placeholder={label} {...props} />
    {children}
  </div>
);
