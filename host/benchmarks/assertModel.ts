import type { ToolUser } from "../agent/tools/toolTable";

/**
 * Throws if a benchmark's chat would use a model that the benchmark doesn't name. That happens when the named
 * model no longer exists, so that the chat falls back to another one.
 */
export function assertModel({ preset }: ToolUser, named: string[]): void {
  if (!named.includes(preset.model ?? ""))
    throw new Error(`The benchmark is for ${named.join(", ")}, but the chat would use ${preset.model}.`);
}
