import { earliestNextDue, readRoutineBehavior } from "../../../contract";
import type { RoutineStore, StoredRoutine } from "../routineStore";
import { moveOn, withoutSkipped } from "./triggers";

/** The longest time for which a timer is set, since timers don't notice a changed clock or a sleeping machine. */
const LONGEST_SLEEP_MS = 30_000;
/**
 * A routine is a task that an agent does at set times. If it was due longer ago than this, it was missed, for example
 * because Vantre wasn't running. It then starts only if its settings allow a late start (`catchUp`).
 */
const MISSED_AFTER_MS = 2 * 60_000;

export interface SchedulerNeeds {
  store: Pick<RoutineStore, "all" | "save" | "savedAt">;
  /**
   * Called when a routine is due. Starts or skips the routine, and calls `spend` to set the times of its next runs. If
   * `spend` isn't called, the routine is offered again later.
   */
  offer(stored: StoredRoutine, spend: () => Promise<void>): Promise<void>;
  timesMoved(): void;
  reportFailure(error: unknown): void;
}

export interface Scheduler {
  /** starts what is due now; call it after a change that may let a routine start */
  wake(): void;
  stop(): void;
}

/** Calls `offer` for each routine when it's due. One timer serves all routines. */
export function startScheduler({ store, offer, timesMoved, reportFailure }: SchedulerNeeds): Scheduler {
  /** routines that are due but couldn't start yet; however late they start, they don't count as missed */
  let waiting = new Set<StoredRoutine>();
  let timer: NodeJS.Timeout | undefined;
  let looking = Promise.resolve();
  let isStopped = false;
  /** when `look` last ran; a time in the future shows that the clock was set back since */
  let lookedAt = store.savedAt;

  const dueAt = ({ routine, triggers }: StoredRoutine) =>
    (routine.enabled ? earliestNextDue(triggers) : null) ?? Number.POSITIVE_INFINITY;

  async function spend(stored: StoredRoutine): Promise<void> {
    const now = Date.now();
    stored.triggers = stored.triggers.map((trigger) =>
      trigger.enabled && trigger.next_due_at <= now ? moveOn(trigger, now) : trigger,
    );
    await store.save();
  }

  function isMissed({ triggers }: StoredRoutine, now: number): boolean {
    const due = triggers.filter(({ enabled, next_due_at }) => enabled && next_due_at <= now);
    return due.every(({ next_due_at }) => now - next_due_at > MISSED_AFTER_MS);
  }

  async function correctTriggers(now: number): Promise<void> {
    let hasChanged = false;
    for (const stored of store.all()) {
      const triggers = stored.triggers.map((one) => (one.enabled ? withoutSkipped(one, now) : one));
      if (triggers.every((one, index) => one === stored.triggers[index])) continue;
      stored.triggers = triggers;
      hasChanged = true;
    }
    if (!hasChanged) return;
    timesMoved();
    await store.save();
  }

  async function look(): Promise<void> {
    if (isStopped) return;
    const now = Date.now();
    if (now < lookedAt) await correctTriggers(now);
    lookedAt = now;
    const due = store.all().filter((stored) => dueAt(stored) <= now);
    due.sort((a, b) => dueAt(a) - dueAt(b));
    const left = new Set(due);
    for (const stored of due) {
      const spendOwn = () => {
        left.delete(stored);
        return spend(stored);
      };
      const isSkipped =
        !waiting.has(stored) && isMissed(stored, now) && !readRoutineBehavior(stored.routine).catchUp;
      await (isSkipped ? spendOwn() : offer(stored, spendOwn)).catch(reportFailure);
    }
    waiting = left;
    if (left.size < due.length) timesMoved();
    sleep();
  }

  function sleep(): void {
    clearTimeout(timer);
    const times = store
      .all()
      .map((stored) => (waiting.has(stored) ? Date.now() + LONGEST_SLEEP_MS : dueAt(stored)));
    const next = Math.min(...times);
    if (Number.isFinite(next) && !isStopped)
      timer = setTimeout(wake, Math.min(next - Date.now(), LONGEST_SLEEP_MS)).unref();
  }

  function wake(): void {
    looking = looking.then(look).catch(reportFailure);
  }

  wake();
  return {
    wake,
    stop: () => {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
