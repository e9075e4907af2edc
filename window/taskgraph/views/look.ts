/*
 * Maps the state of tasks and attempts to tones, icons and label keys, and turns costs and times
 * into text. lookOf picks an entry of PHASE_CONFIG by the store's display key and adds whether
 * work is going on. Costs pass from attemptsCost through taskTotalCost to formatDagCost. The
 * functions here keep no state.
 */
import type { DagPhase, DagStatus, DagTask, ImplementationAttempt } from "../../../contract";
import type { TextKey } from "../../i18n";
import {
  CheckIcon,
  CloseIcon,
  DotIcon,
  FlaskIcon,
  HourglassIcon,
  type Icon,
  LinkIcon,
  LockIcon,
  SearchIcon,
  SkipIcon,
  WarningIcon,
  WrenchIcon,
} from "../../kit";
import { formatCost, formatDuration } from "../../transcript";
import { displayKey, isActivePhase } from "../store/session";

/** `marks.module.css` defines a colour for each tone. */
export type Tone = "waiting" | "grey" | "accent" | "purple" | "blue" | "success" | "warning" | "error";

export interface Look {
  tone: Tone;
  icon: Icon;
  /**
   * A key for `t`, not the text itself.
   */
  label: TextKey;
  /** progress in the row's bar while the task is being worked on */
  percent?: number;
}

const look = (tone: Tone, icon: Icon, label: TextKey, percent?: number): Look => ({
  tone,
  icon,
  label,
  percent,
});

/**
 * The `Record` type makes the compiler demand an entry for each new phase or status. Percentages
 * are fixed steps, not measurements: `implementing` shows 65 from its start to its end.
 */
export const PHASE_CONFIG: Record<DagPhase | DagStatus, Look> = {
  pending: look("waiting", DotIcon, "chat:missionControl.phases.pending"),
  blocked: look("waiting", LockIcon, "chat:missionControl.stats.blocked"),
  queued: look("grey", DotIcon, "chat:missionControl.phases.queued"),
  ready: look("accent", DotIcon, "chat:missionControl.stats.ready"),
  in_progress: look("blue", WrenchIcon, "chat:dag.phases.running"),
  discovery_in_progress: look("purple", SearchIcon, "chat:dag.phases.discovering", 15),
  awaiting_generation_complete: look("purple", HourglassIcon, "chat:dag.phases.awaiting", 30),
  red_verification: look("error", FlaskIcon, "chat:dag.phases.redVerify", 40),
  implementation_ready: look("accent", DotIcon, "chat:dag.phases.implReady"),
  implementing: look("blue", WrenchIcon, "chat:dag.phases.implementing", 65),
  green_evaluation: look("success", FlaskIcon, "chat:dag.phases.greenEval", 85),
  discovery_self_review: look("purple", SearchIcon, "chat:missionControl.phases.selfReview", 90),
  revision_in_progress: look("purple", SearchIcon, "chat:missionControl.phases.revising", 90),
  human_review: look("warning", WarningIcon, "chat:missionControl.phases.needsYou"),
  paused: look("warning", WarningIcon, "chat:missionControl.phases.paused"),
  completed: look("accent", CheckIcon, "chat:missionControl.phases.completed"),
  skipped: look("grey", SkipIcon, "chat:missionControl.phases.skipped"),
  superseded: look("waiting", LinkIcon, "chat:missionControl.phases.split"),
  failed: look("error", CloseIcon, "chat:missionControl.stats.failed"),
};

/** If the plan isn't running, a task that was being worked on is shown as paused. */
export function lookOf(task: DagTask, isExecuting: boolean): Look & { isActive: boolean } {
  const key = displayKey(task);
  const isAtWork = isActivePhase(key);
  // If `implementing` counts as active, a resting plan gives it the `paused` look, which has no
  // percentage, and `isActive` false.
  return { ...PHASE_CONFIG[isAtWork && !isExecuting ? "paused" : key], isActive: isAtWork && isExecuting };
}

export const attemptsCost = (attempts: readonly ImplementationAttempt[] = []): number =>
  attempts.reduce((sum, { cost }) => sum + cost, 0);

/**
 * Earlier attempts are added separately, so they mustn't also be in the list. Discovery 0.2,
 * earlier 0.1 and attempts of 0.3 and 0.4 make 1.0.
 */
export const taskTotalCost = ({
  discoveryCost = 0,
  earlierAttemptsCost = 0,
  implAttemptDetails,
}: DagTask): number => discoveryCost + earlierAttemptsCost + attemptsCost(implAttemptDetails);

/**
 * Gives an empty string for zero or a missing amount, which callers use to leave the cost out.
 */
export const formatDagCost = (amount = 0): string =>
  amount > 0 ? formatCost(amount, { decimals: "adaptive" }) : "";

/**
 * An attempt without an end is measured up to `now`, so the caller has to keep that moving.
 */
export const formatAttemptElapsed = (
  { startedAt, completedAt }: ImplementationAttempt,
  now: number,
): string => formatDuration((completedAt ?? now) - startedAt, { largestUnit: "minutes" });

/**
 * The first match wins. "small", "medium" and "large" may stand anywhere in the name, but "cheap"
 * and "expensive" must be all of it: "x-small" gives success, "cheapest" grey.
 */
export function tierTone(tier: string): Tone {
  if (/small|^cheap$/i.test(tier)) return "success";
  if (/medium/i.test(tier)) return "warning";
  return /large|^expensive$/i.test(tier) ? "error" : "grey";
}

export const ATTEMPT_TONES: Record<ImplementationAttempt["status"], Tone> = {
  running: "blue",
  completed: "success",
  failed: "error",
};
