import type { ComponentProps } from "react";
import styles from "./Badge.module.css";
import { type Tone, toneStyle } from "./tones";

/** A word or number that labels the element beside it. */
export const Badge = ({ tone, className = "", ...props }: ComponentProps<"span"> & { tone?: Tone }) => (
  <span className={`${styles.badge} ${className}`} style={tone && toneStyle(tone)} {...props} />
);
