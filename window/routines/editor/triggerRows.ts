import { DEFAULT_TRIGGER_TIME, type TriggerKind, type TriggerRow } from "../../../contract";

export const DEFAULT_CRON = "*/30 * * * *";
const HOUR_MS = 3_600_000;

/** The row as another kind, with what the two have in common. Its time zone is the window's from now on. */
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
