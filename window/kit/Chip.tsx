import type { ComponentProps } from "react";
import styles from "./Chip.module.css";
import type { Icon } from "./icons";
import { type Tone, toneStyle } from "./tones";

interface ChipProps {
  icon?: Icon;
  /** in place of its text, which may be cut */
  title?: string;
  children: string;
}

/** One fact among others, such as a folder or a version. A state or a count is a `Badge`. */
export const Chip = ({ icon: Icon, title, children }: ChipProps) => (
  <span className={`${styles.chip} ${styles.fact}`} title={title ?? children}>
    {Icon && <Icon size={12} />}
    <span>{children}</span>
  </span>
);

/** A filter, a choice or a suggestion among others. `aria-pressed` fills it with its tone, or the accent. */
export const ChipButton = ({ tone, ...props }: ComponentProps<"button"> & { tone?: Tone }) => (
  <button type="button" className={styles.chip} style={tone && toneStyle(tone)} {...props} />
);
