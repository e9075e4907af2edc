/** Which model a sub-agent runs on: the helper model, one chosen for it, or the agent's own choice. */
const SUBAGENT_MODEL_MODES = ["helper", "custom", "llm"] as const;
export type SubagentModelMode = (typeof SUBAGENT_MODEL_MODES)[number];

export const DEFAULT_SUBAGENT_MAX_TURNS = 100;
export const DEFAULT_SUBAGENT_CONCURRENCY = 5;
export const MAX_SUBAGENT_CONCURRENCY = 16;

export const normalizeSubagentModelMode = (value: unknown): SubagentModelMode =>
  SUBAGENT_MODEL_MODES.find((mode) => mode === value) ?? "helper";

export const clampSubagentConcurrency = (value: unknown): number =>
  Number.isFinite(value)
    ? Math.min(MAX_SUBAGENT_CONCURRENCY, Math.max(1, Math.floor(value as number)))
    : DEFAULT_SUBAGENT_CONCURRENCY;
