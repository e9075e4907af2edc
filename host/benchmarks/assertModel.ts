import type { ToolUser } from "../agent/tools/toolTable";

/**
 * Throws if the chat runs on another model than the benchmark's. That happens when the chosen model no longer exists.
 */
export function assertModel({ preset }: ToolUser, named: string[]): void {
  if (!named.includes(preset.model ?? ""))
    throw new Error(`The benchmark is for ${named.join(", ")}, but the chat would use ${preset.model}.`);
}
