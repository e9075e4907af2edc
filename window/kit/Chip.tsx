import type { ComponentProps } from "react";
import styles from "./Chip.module.css";
import type { Icon } from "./icons";
import { type Tone, toneStyle } from "./tones";

interface ChipProps {
  icon?: Icon;
  /** the tooltip; by default the text, since that may be cut off */
  title?: string;
  children: string;
}

/** A fact, such as a folder or a version. For a status or a count, use `Badge`. */
export const Chip = ({ icon: Icon, title, children }: ChipProps) => (
  <span className={`${styles.chip} ${styles.fact}`} title={title ?? children}>
    {Icon && <Icon size={12} />}
    <span>{children}</span>
  </span>
);

/** A filter, option or suggestion in a row of several. With `aria-pressed` it's filled with its tone or the accent. */
export const ChipButton = ({ tone, ...props }: ComponentProps<"button"> & { tone?: Tone }) => (
  <button type="button" className={styles.chip} style={tone && toneStyle(tone)} {...props} />
);
