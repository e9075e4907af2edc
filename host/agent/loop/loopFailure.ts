import type { RequestUsage } from "../../../contract";

/** A failed run still tells what it cost. */
export class LoopFailure extends Error {
  constructor(
    cause: unknown,
    readonly usage: RequestUsage,
  ) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
  }
}
