/*
 * Draws a coloured mark beside its children, as a line or a dot. The variant picks both the CSS
 * class and the shade from `MODEL_SIZE_COLORS`, so a new variant needs an entry in each.
 */
import type { ReactNode } from "react";
import styles from "./ModelColorLine.module.css";
import { MODEL_SIZE_COLORS, type ModelSize } from "./modelColors";

interface ModelColorLineProps {
  modelType: ModelSize;
  variant?: "line" | "dot";
  isStreaming?: boolean;
  children: ReactNode;
}

/** Marks content with the colour of the model that wrote it. */
export const ModelColorLine = ({
  modelType,
  variant = "line",
  isStreaming = false,
  children,
}: ModelColorLineProps) => (
  <div className={styles[variant]}>
    <span
      aria-hidden="true"
      className={styles.mark}
      data-streaming={isStreaming || undefined}
      style={{ background: MODEL_SIZE_COLORS[modelType][variant] }}
    />
    <div className={styles.content}>{children}</div>
  </div>
);
