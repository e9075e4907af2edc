/*
 * Pairs a caught error with its request usage; `cause` keeps the original value.
 */
import type { RequestUsage } from "../../../contract";

export class LoopFailure extends Error {
  constructor(
    cause: unknown,
    readonly usage: RequestUsage,
  ) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
  }
}
