import type { CallModel } from "../models/modelCall";
import { type LoopEnd, runToolLoop, type ToolLoop } from "./loop/runToolLoop";
import type { Consent } from "./permissions/consent";
import type { ToolTable } from "./tools/toolTable";

/** Runs a tool loop with all that loops share. Without an actor the model gets no tools. */
export type RunLoop = (
  loop: Omit<ToolLoop, "callModel" | "consent" | "tools" | "warmUp">,
) => Promise<LoopEnd>;

export const createRunLoop =
  (shared: { callModel: CallModel; consent: Consent; warmUp(): void; table(): ToolTable }): RunLoop =>
  (loop) =>
    runToolLoop({
      ...shared,
      ...loop,
      tools: async () =>
        loop.actor ? shared.table().offer({ ...loop.actor, preset: loop.preset, signal: loop.signal }) : [],
    });
