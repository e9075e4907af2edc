/*
 * Draws one of five icons with a tooltip, whose text also serves as the icon's label for screen
 * readers.
 */
import type { ReactNode } from "react";
import { CheckIcon, ErrorIcon, InfoIcon, Spinner, Tooltip, WarningIcon } from "../../../kit";
import styles from "./KeyMark.module.css";
import type { KeyIndicator } from "./providerKeyIndicator";

/**
 * The Record type makes a new kind in KeyIndicator a type error until it has an icon here. "none"
 * is excluded, so callers must leave the mark out themselves.
 */
const MARKS: Record<Exclude<KeyIndicator["kind"], "none">, ReactNode> = {
  loading: <Spinner size={14} />,
  valid: <CheckIcon size={16} />,
  invalid: <ErrorIcon size={16} />,
  unverified: <InfoIcon size={16} />,
  needsModel: <WarningIcon size={16} />,
};

interface KeyMarkProps {
  kind: keyof typeof MARKS;
  tooltip: string;
}

/** An icon for the state of a provider's key or connection. */
export const KeyMark = ({ kind, tooltip }: KeyMarkProps) => (
  <Tooltip content={tooltip} direction="bottom">
    <span role="status" aria-label={tooltip} className={`${styles.mark} ${styles[kind]}`}>
      {MARKS[kind]}
    </span>
  </Tooltip>
);
