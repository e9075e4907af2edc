import type { ComponentProps } from "react";
import styles from "./messages.module.css";
import { styledElement } from "./styledElement";
import { type Tone, toneStyle } from "./tones";

/** An error in one line, beside the control that caused it. */
export const ErrorText = styledElement("p", styles.error, { role: "alert" });

/** A message in a box, for a whole form, card or page. Errors are announced to screen readers. */
export const Note = ({
  tone = "error",
  className = "",
  ...props
}: ComponentProps<"div"> & { tone?: Tone }) => (
  <div
    role={tone === "error" ? "alert" : "status"}
    className={`${styles.note} ${className}`}
    style={toneStyle(tone)}
    {...props}
  />
);
