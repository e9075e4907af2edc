import { create } from "zustand";
import { shallow } from "zustand/shallow";
import { isRecord } from "../../../contract";
import { appStorage } from "../../core";
import { readOr } from "./unwrapRoutinesResult";

const LAST_SEEN_KEY = "routinesLastSeenRunAt";
const SEEN_KEY = "routinesSeenByRoutine";
const SEEDED_KEY = "routinesSeenSeeded";

type TimeByRoutine = Record<string, number>;

export interface RoutineUnreadStore {
  /** when the user last looked at the routines */
  lastSeenRunAt: number;
  /** how many runs have ended since */
  unread: number;
  /** when each routine's last run ended */
  lastFinished: TimeByRoutine;
  /** when each routine's last failed run ended, also if later ones succeeded */
  lastFailed: TimeByRoutine;
  /** when each routine's runs were last viewed */
  seen: TimeByRoutine;
  /** whether `seen` has been filled for the first time */
  seeded: boolean;
  refresh(): Promise<void>;
  markRoutineViewed(routineId: string): void;
  markViewed(): void;
  initListener(): () => void;
}

export const isRoutineUnread = (
  { lastFinished, seen }: Pick<RoutineUnreadStore, "lastFinished" | "seen">,
  routineId: string,
): boolean => (lastFinished[routineId] ?? 0) > (seen[routineId] ?? 0);

/** The routines of which a run has failed since the user last opened their pages. */
export const unseenFailures = ({ lastFailed, seen }: RoutineUnreadStore): string[] =>
  Object.keys(lastFailed).filter((id) => isRoutineUnread({ lastFinished: lastFailed, seen }, id));

const isPast = (time: unknown): time is number => typeof time === "number" && time >= 0 && time <= Date.now();

function store<Value>(key: string, value: Value): Value {
  appStorage.setItem(key, value);
  return value;
}

function loadLastSeen(): number {
  const stored = appStorage.getItem(LAST_SEEN_KEY);
  return isPast(stored) ? stored : store(LAST_SEEN_KEY, Date.now());
}

function loadSeen(): TimeByRoutine {
  const stored = appStorage.getItem(SEEN_KEY);
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(entries.filter(([, time]) => isPast(time))) as TimeByRoutine;
}

export const useRoutineUnreadStore = create<RoutineUnreadStore>()((set, get) => {
  function takeDigest(digest: TimeByRoutine, since: number): void {
    const { seen, seeded, lastFinished } = get();
    // The first time, only runs that ended after the user's last look count as new.
    const next = seeded
      ? Object.fromEntries(Object.entries(seen).filter(([id]) => id in digest))
      : { ...Object.fromEntries(Object.keys(digest).map((id) => [id, since])), ...seen };
    if (!seeded) set({ seeded: store(SEEDED_KEY, true) });
    if (!shallow(next, seen)) set({ seen: store(SEEN_KEY, next) });
    if (!shallow(digest, lastFinished)) set({ lastFinished: digest });
  }

  return {
    lastSeenRunAt: loadLastSeen(),
    unread: 0,
    lastFinished: {},
    lastFailed: {},
    seen: loadSeen(),
    seeded: appStorage.getItem(SEEDED_KEY) === true,

    refresh: async () => {
      const since = get().lastSeenRunAt;
      const [counted, listed] = await Promise.all([
        readOr(window.routinesAPI.countRunsSince(since), null),
        readOr(window.routinesAPI.runDigest(), null),
      ]);
      if (listed) {
        takeDigest(listed.digest, since);
        if (!shallow(listed.lastFailed, get().lastFailed)) set({ lastFailed: listed.lastFailed });
      }
      // If the user has looked at the routines meanwhile, the count is out of date.
      if (get().lastSeenRunAt === since) set({ unread: counted?.count ?? 0 });
    },
    markRoutineViewed: (routineId) =>
      set({ seen: store(SEEN_KEY, { ...get().seen, [routineId]: Date.now() }) }),
    markViewed: () => set({ lastSeenRunAt: store(LAST_SEEN_KEY, Date.now()), unread: 0 }),
    initListener: () => {
      const refreshIfVisible = () => {
        if (document.visibilityState === "visible") void get().refresh();
      };
      const endRuns = window.routinesAPI.onRunFinished(() => void get().refresh());
      document.addEventListener("visibilitychange", refreshIfVisible);
      window.addEventListener("focus", refreshIfVisible);
      return () => {
        endRuns();
        document.removeEventListener("visibilitychange", refreshIfVisible);
        window.removeEventListener("focus", refreshIfVisible);
      };
    },
  };
});
