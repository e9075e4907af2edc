/** The ways to show thinking blocks and tool calls. Each is stored as two flags. */
export const thinkingDisplayModes = [
  { id: "expandAll", autoCollapse: false, collapseWhileStreaming: false },
  { id: "collapseAfterStreaming", autoCollapse: true, collapseWhileStreaming: false },
  { id: "collapseAll", autoCollapse: true, collapseWhileStreaming: true },
] as const;

export type ThinkingDisplayMode = (typeof thinkingDisplayModes)[number]["id"];

export const readThinkingDisplay = (
  autoCollapse: boolean,
  collapseWhileStreaming: boolean,
): ThinkingDisplayMode => {
  if (!autoCollapse) return "expandAll";
  return collapseWhileStreaming ? "collapseAll" : "collapseAfterStreaming";
};
