/*
 * Puts a warning icon before whatever text or elements it is given.
 */
import type { ReactNode } from "react";
import { WarningIcon } from "../../kit";
import styles from "./PermissionContent.module.css";

export const ExternalWarningLabel = ({ children }: { children: ReactNode }) => (
  <div className={styles.warning}>
    <WarningIcon size={13} />
    <span>{children}</span>
  </div>
);
