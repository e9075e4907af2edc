import type { ReactNode, SyntheticEvent } from "react";
import { useTranslation } from "../../i18n";
import { CloseIcon, FileTypeIcon, FolderIcon, PlugIcon, TerminalIcon, Tooltip } from "../../kit";
import styles from "./MentionPill.module.css";

export interface MentionPillProps {
  label: ReactNode;
  variant?: "file" | "folder" | "coderef" | "mcp" | "terminal";
  title?: string;
  /** the file name that decides on the icon */
  iconName?: string;
  /** small text after the label */
  badge?: string;
  selected?: boolean;
  /** the pill is part of an editor's text, where it counts as one character */
  inline?: boolean;
  onClick?(event: SyntheticEvent): void;
  /** also called on Enter */
  onDoubleClick?(event: SyntheticEvent): void;
  onRemove?(): void;
  /** the attribute by which other code finds the pill */
  dataAttr?: string;
}

const PILL_TOOLTIP_DELAY = 200;

/** A mention of a file, skill or other thing, as a small box within the text. */
export function MentionPill({ label, title, inline, badge, onRemove, dataAttr, ...props }: MentionPillProps) {
  const { t } = useTranslation();
  const { onClick, onDoubleClick } = props;
  const hint = title ?? (typeof label === "string" ? label : "");
  return (
    <Tooltip
      direction="top"
      delay={PILL_TOOLTIP_DELAY}
      content={onDoubleClick ? `${hint} — double-click to open` : hint}
      wrapperStyles={{ maxWidth: "100%", verticalAlign: "bottom", lineHeight: "inherit" }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it gets its role together with its actions */}
      <span
        className={styles.pill}
        data-selected={props.selected || undefined}
        data-inline={inline || undefined}
        contentEditable={inline ? false : undefined}
        {...((onClick || onDoubleClick) && { role: "button", tabIndex: inline ? -1 : 0 })}
        {...(dataAttr && { [dataAttr]: "true" })}
        onClick={onClick}
        onDoubleClick={onDoubleClick}
        onKeyDown={(event) => {
          if (event.key === "Enter" && event.target === event.currentTarget)
            (onDoubleClick ?? onClick)?.(event);
        }}
      >
        <PillIcon {...props} />
        <span className={styles.label}>{label}</span>
        {badge && <span className={styles.badge}>{badge}</span>}
        {onRemove && (
          <button
            type="button"
            className={`remove-button ${styles.remove}`}
            aria-label={t("common:buttons.remove")}
            onClick={(event) => {
              event.preventDefault();
              event.stopPropagation();
              onRemove();
            }}
          >
            <CloseIcon size={10} />
          </button>
        )}
      </span>
    </Tooltip>
  );
}

function PillIcon({ variant, iconName }: Pick<MentionPillProps, "variant" | "iconName">) {
  if (variant === "folder") return <FolderIcon size={12} />;
  if (variant === "mcp") return <PlugIcon size={12} />;
  if (variant === "terminal") return <TerminalIcon size={12} />;
  return <FileTypeIcon name={iconName ?? ""} size={12} />;
}
