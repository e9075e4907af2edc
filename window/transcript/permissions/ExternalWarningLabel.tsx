import type { ReactNode } from "react";
import { WarningIcon } from "../../workspace/kit";
import styles from "./PermissionContent.module.css";

export const ExternalWarningLabel = ({ children }: { children: ReactNode }) => (
  <div className={styles.warning}>
    <WarningIcon size={13} />
    <span>{children}</span>
  </div>
);
