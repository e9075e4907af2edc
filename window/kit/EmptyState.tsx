import type { ComponentProps, ReactNode } from "react";
import styles from "./EmptyState.module.css";
import type { Icon } from "./icons";

interface EmptyStateProps extends ComponentProps<"div"> {
  icon?: Icon;
  tone?: "error";
  title?: string;
  detail?: ReactNode;
}

/** Says why there is nothing to show. The children are buttons for what the user can do. */
export const EmptyState = ({
  icon: Icon,
  tone,
  title,
  detail,
  className = "",
  children,
  ...props
}: EmptyStateProps) => (
  <div className={`${styles.state} ${className}`} {...props}>
    {Icon && (
      <span className={styles.mark} data-tone={tone}>
        <Icon size={20} />
      </span>
    )}
    {title && <strong className={styles.title}>{title}</strong>}
    {detail && <p className={styles.detail}>{detail}</p>}
    {children && <div className={styles.more}>{children}</div>}
  </div>
);
