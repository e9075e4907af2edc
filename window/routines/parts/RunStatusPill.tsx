/*
 * Draws a status of a run or a routine as an icon or a dot, with a tone and an accessible name.
 * The `ICONS` table also decides which statuses count as a run's, and that choice selects both the
 * group of translations and the mark.
 */
import type { RunStatus } from "../../../contract";
import { i18n, useTranslation } from "../../i18n";
import { DoneIcon, ErrorIcon, Spinner, StopIcon } from "../../kit";
import type { RoutineStatus } from "../texts/labels";
import styles from "./parts.module.css";

type Status = RunStatus | RoutineStatus;

/**
 * The `Record` over both unions makes the type checker demand a tone whenever a status is added to
 * either.
 */
const TONES: Record<Status, string> = {
  running: "warning",
  done: "success",
  failed: "error",
  stopped: "neutral",
  active: "success",
  paused: "neutral",
  failing: "error",
};

/**
 * Adding a key here also changes texts, because `isOfRun` looks it up in this object: `failed` is
 * found and reads `routines:runStatus.failed`, while `failing` isn't and reads
 * `routines:routineStatus.failing`.
 */
const ICONS = { running: Spinner, done: DoneIcon, failed: ErrorIcon, stopped: StopIcon };

const isOfRun = (status: Status): status is RunStatus => status in ICONS;

export const statusLabel = (status: Status): string =>
  i18n.t(isOfRun(status) ? `routines:runStatus.${status}` : `routines:routineStatus.${status}`);

interface RunStatusPillProps {
  status: Status;
  showLabel?: boolean;
  /** replaces the status's own text */
  label?: string;
  /** shows a dot instead of the icon; the status of a routine is always a dot */
  dot?: "still" | "pulse" | "ring";
  testId?: string;
}

export function RunStatusPill({ status, showLabel, label, dot, testId }: RunStatusPillProps) {
  // Called without using its result: `statusLabel` reads `i18n` directly, which by itself wouldn't
  // render the pill again after a change of language.
  useTranslation();
  const name = label ?? statusLabel(status);
  const Mark = isOfRun(status) && !dot ? ICONS[status] : null;
  return (
    <span
      role="img"
      aria-label={name}
      title={name}
      className={styles.tone}
      data-tone={TONES[status]}
      data-testid={testId}
    >
      {Mark ? <Mark size={14} /> : <span className={styles.dot} data-mark={dot} />}
      {showLabel && name}
    </span>
  );
}
