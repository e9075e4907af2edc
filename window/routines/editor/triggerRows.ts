import { DEFAULT_TRIGGER_TIME, type TriggerKind, type TriggerRow } from "../../../contract";

export const DEFAULT_CRON = "*/30 * * * *";
const HOUR_MS = 3_600_000;

/**
 * Changes the kind of a trigger and keeps the parameters that both kinds have. The time zone is left out, so
 * that the window's is used.
 */
export function withKind({ params, cron, runAt }: TriggerRow, kind: TriggerKind): TriggerRow {
  const { time = DEFAULT_TRIGGER_TIME, weekday = 1, minute = 0, interval = 15 } = params ?? {};
  const ownParams: Partial<Record<TriggerKind, TriggerRow["params"]>> = {
    weekly: { time, weekday },
    hourly: { minute },
    minutes: { interval },
  };
  return {
    kind,
    params: ownParams[kind] ?? { time },
    cron: kind === "custom" ? cron || DEFAULT_CRON : null,
    runAt: kind === "once" ? (runAt ?? Date.now() + HOUR_MS) : null,
  };
}
