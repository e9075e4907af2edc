import type { ComponentProps } from "react";
import styles from "./messages.module.css";
import { styledElement } from "./styledElement";
import { type Tone, toneStyle } from "./tones";

/** What went wrong, in a line beside the control that it concerns. */
export const ErrorText = styledElement("p", styles.error, { role: "alert" });

/** A message in a box, about a whole form, card or page; an error is announced. */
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
