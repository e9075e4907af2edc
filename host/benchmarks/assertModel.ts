import type { ToolUser } from "../agent/tools/toolTable";

/**
 * Throws when the chat runs on another model than those that were chosen. It takes another when its own is gone, and
 * the result would then be listed under one that never ran.
 */
export function assertModel({ preset }: ToolUser, named: string[]): void {
  if (!named.includes(preset.model ?? ""))
    throw new Error(`The benchmark is for ${named.join(", ")}, but the chat would use ${preset.model}.`);
}
