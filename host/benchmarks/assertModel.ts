import type { ToolUser } from "../agent/tools/toolTable";

/** A chat takes another model when its own is gone. A result would then be listed under one that never ran. */
export function assertModel({ preset }: ToolUser, named: string[]): void {
  if (!named.includes(preset.model ?? ""))
    throw new Error(`The benchmark is for ${named.join(", ")}, but the chat would use ${preset.model}.`);
}
