import type {
  HousekeepingOutcome,
  HousekeepingRun,
  InterTurnOutcome,
  InterTurnRun,
  IntraTurnOutcome,
  IntraTurnRun,
} from "./types";

// Most chats never need a summary, so the code for it is loaded with the first one.

export const runHousekeepingCompaction = async (run: HousekeepingRun): Promise<HousekeepingOutcome> =>
  (await import("./runners/runHousekeepingCompaction")).runHousekeepingCompaction(run);

export const runInterTurnCompaction = async (run: InterTurnRun): Promise<InterTurnOutcome> =>
  (await import("./runners/runInterTurnCompaction")).runInterTurnCompaction(run);

export const runIntraTurnCompaction = async (run: IntraTurnRun): Promise<IntraTurnOutcome> =>
  (await import("./runners/runIntraTurnCompaction")).runIntraTurnCompaction(run);
