import type { ToolUser } from "../agent/tools/toolTable";

/**
 * Throws when the chat runs on a model that wasn't chosen for the benchmark. That happens when the chosen model no
 * longer exists, since the chat then uses another one. Its result would be listed under the wrong model.
 */
export function assertModel({ preset }: ToolUser, named: string[]): void {
  if (!named.includes(preset.model ?? ""))
    throw new Error(`The benchmark is for ${named.join(", ")}, but the chat would use ${preset.model}.`);
}
