import type { RequestUsage } from "../../../contract";

/** The failure of a run, with what the run has cost. */
export class LoopFailure extends Error {
  constructor(
    cause: unknown,
    readonly usage: RequestUsage,
  ) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
  }
}
