/*
 * Shows one routine as a card with its status, switch, short text, schedule, facts and buttons.
 * Its data comes in as props, and running or opening the routine goes back to the parent by id;
 * only the switch writes to the store directly. Until the triggers are loaded, the card renders
 * without its schedule.
 */
import { memo } from "react";
import { earliestNextDue, type Routine, type RoutineTrigger } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  BranchIcon,
  Button,
  Chip,
  ClockIcon,
  ErrorText,
  FolderIcon,
  ModelIcon,
  Row,
  ToggleSwitch,
} from "../../kit";
import { Card, Cut } from "../parts/parts";
import { RunStatusPill } from "../parts/RunStatusPill";
import { AppChip, type FactsOf } from "../parts/routineFacts";
import { useRoutinesStore } from "../stores/routinesStore";
import { summarizeTriggers } from "../texts/cadence";
import { projectDisplayName, type RoutineStatus } from "../texts/labels";
import { formatTimeUntil } from "../texts/times";
import styles from "./list.module.css";

const LONGEST_EXCERPT = 120;

/**
 * A description wins and isn't shortened; one of only spaces counts as missing. Otherwise the
 * instructions are put on one line and, if longer than 120 characters, cut to 117 plus an
 * ellipsis: 120 stay whole, 121 become 118. If both are empty, so is the result, and the card
 * leaves the summary out.
 */
function cardText({ description, instructions }: Routine): string {
  const text = instructions.replace(/\s+/g, " ").trim();
  return (
    description?.trim() || (text.length > LONGEST_EXCERPT ? `${text.slice(0, LONGEST_EXCERPT - 3)}…` : text)
  );
}

interface RoutineCardProps {
  routine: Routine;
  status: RoutineStatus;
  /** undefined while loading */
  triggers: RoutineTrigger[] | undefined;
  /**
   * In milliseconds, as from `Date.now()`. It's passed in rather than read here, so that the cards
   * of a list count from the same moment.
   */
  now: number;
  factsOf: FactsOf;
  isPending: boolean;
  onRun(routineId: string): void;
  onOpenDetail(routineId: string): void;
}

/**
 * `memo` skips a card whose props are all the same as before, so a callback made anew on each
 * render of the parent would defeat it. Because the callbacks take the id, one function can serve
 * all cards.
 */
export const RoutineCard = memo(
  ({ routine, status, triggers, now, factsOf, isPending, onRun, onOpenDetail }: RoutineCardProps) => {
    const { t } = useTranslation();
    // `enabled` is a number, with 1 for on. A failure count above 0 replaces the pill's label, and
    // on a routine that's off it also brings up the note about the pause.
    const { id, name, enabled, consecutive_failures: failures, target_project, target_branch } = routine;
    const { model, app } = factsOf(routine);
    const text = cardText(routine);
    // A next run is announced only for a routine that is on, isn't paused and has its triggers
    // loaded.
    const next = enabled && status !== "paused" && triggers ? earliestNextDue(triggers) : null;
    return (
      <Card className={styles.card} role="group" aria-label={name}>
        <div className={styles.line}>
          <RunStatusPill
            status={status}
            label={failures ? t("routines:list.statusFailing", { failures }) : undefined}
          />
          <button type="button" className={styles.name} title={name} onClick={() => onOpenDetail(id)}>
            <Cut>{name}</Cut>
          </button>
          <ToggleSwitch
            checked={enabled === 1}
            aria-label={t("routines:list.toggleAria", { name })}
            onChange={(isOn) => useRoutinesStore.getState().setEnabled(id, isOn)}
          />
        </div>
        {text && (
          <span className={styles.summary} title={text}>
            {text}
          </span>
        )}
        <span className={styles.timing}>
          <ClockIcon size={12} />
          {triggers && summarizeTriggers(triggers)}
          {next && ` · ${t("routines:list.nextRun", { time: formatTimeUntil(next, now) })}`}
        </span>
        {!enabled && failures > 0 && (
          <ErrorText role="note">{t("routines:list.pausedAfterFailures", { count: failures })}</ErrorText>
        )}
        <Row>
          {app && <AppChip {...app} />}
          <Chip icon={FolderIcon} title={target_project ?? undefined}>
            {projectDisplayName(target_project)}
          </Chip>
          {target_branch && (
            <Chip icon={BranchIcon} title={t("routines:list.branchTitle", { branch: target_branch })}>
              {target_branch}
            </Chip>
          )}
          {model && (
            <Chip icon={ModelIcon} title={t("routines:list.modelTitle", { model })}>
              {model}
            </Chip>
          )}
          <div className={styles.actions}>
            <Button keepsFocus busy={isPending} onClick={() => onRun(id)}>
              {t(isPending ? "routines:list.running" : "routines:list.runNow")}
            </Button>
            <Button variant="quiet" onClick={() => onOpenDetail(id)}>
              {t("routines:list.history")}
            </Button>
          </div>
        </Row>
      </Card>
    );
  },
);
