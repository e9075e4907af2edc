/**
 * Narrows an unknown value to a workspace mode; anything but an exact match, such as "Studio",
 * becomes "code".
 */
const WORKSPACE_MODES = ["code", "studio"] as const;
export type WorkspaceMode = (typeof WORKSPACE_MODES)[number];
const DEFAULT_WORKSPACE_MODE: WorkspaceMode = "code";

export const normalizeWorkspaceMode = (value: unknown): WorkspaceMode =>
  WORKSPACE_MODES.find((mode) => mode === value) ?? DEFAULT_WORKSPACE_MODE;
