import type { ComponentProps } from "react";
import { SearchIcon } from "./icons";
import styles from "./SearchBox.module.css";

/** A search field. Its children are placed at the end, for example a button that clears it. */
export const SearchBox = ({
  label,
  className = "",
  children,
  ...props
}: ComponentProps<"input"> & { label: string }) => (
  <label className={`${styles.box} ${className}`}>
    <SearchIcon size={14} />
    <input aria-label={label} placeholder={label} spellCheck={false} {...props} />
    {children}
  </label>
);
