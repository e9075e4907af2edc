/** The colours that show which of the chat's two models did something. */
export const MODEL_SIZE_COLORS = {
  large: { line: "rgba(34, 197, 94, 0.5)", dot: "rgba(34, 197, 94, 0.8)" },
  small: { line: "rgba(59, 130, 246, 0.5)", dot: "rgba(59, 130, 246, 0.8)" },
} as const;

export type ModelSize = keyof typeof MODEL_SIZE_COLORS;

export const toModelSize = (modelType: string | undefined): ModelSize =>
  modelType === "small" ? "small" : "large";

export const modelTextColor = (size: ModelSize): string =>
  `var(--vantre-unifiedUi-${size === "small" ? "modelSmallText" : "modelLargeText"})`;
