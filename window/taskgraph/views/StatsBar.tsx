/*
 * Sums up a plan in a footer: a count for each kind of task that occurs, then the total cost and
 * the number of active tasks. The counts come ready from the session, and only the cost is added
 * up here.
 */
import { type TextKey, useTranslation } from "../../i18n";
import type { DagSession } from "../store/session";
import { formatDagCost, type Look, PHASE_CONFIG, taskTotalCost } from "./look";
import styles from "./MissionControl.module.css";
import { Dots, toned } from "./marks";

export function StatsBar({ session: { counts, tasks, isExecuting } }: { session: DagSession }) {
  const { t } = useTranslation();
  // Nothing is active in a plan that isn't executing, whatever its counts still say.
  const { running, discovering, implementing } = isExecuting
    ? counts
    : { running: 0, discovering: 0, implementing: 0 };
  // Tasks counted as running in a stopped plan move to paused: with 1 paused and 2 running, it
  // shows 3. During execution the two running terms cancel out, which leaves 1. The general
  // in_progress entry appears only when no task is discovering or implementing.
  const stats: [count: number, look: Look, label?: TextKey][] = [
    [counts.completed, PHASE_CONFIG.completed, "chat:missionControl.stats.done"],
    [counts.skipped, PHASE_CONFIG.skipped],
    [discovering, PHASE_CONFIG.discovery_in_progress],
    [implementing, PHASE_CONFIG.implementing],
    [discovering || implementing ? 0 : running, PHASE_CONFIG.in_progress],
    [counts.ready, PHASE_CONFIG.ready],
    [counts.blocked, PHASE_CONFIG.blocked],
    [counts.paused + counts.running - running, PHASE_CONFIG.paused],
    [counts.needsReview, PHASE_CONFIG.human_review, "chat:missionControl.stats.needsReview"],
    [counts.failed, PHASE_CONFIG.failed],
  ];
  const cost = formatDagCost([...tasks.values()].reduce((sum, task) => sum + taskTotalCost(task), 0));
  return (
    <footer className={styles.stats}>
      {stats.map(
        ([count, { tone, icon: Icon, label }, ownLabel = label]) =>
          count > 0 && (
            <span key={ownLabel} className={toned(tone, styles.stat)}>
              <Icon size={12} />
              {count} {t(ownLabel, { count })}
            </span>
          ),
      )}
      <span className={styles.totals}>
        {cost && (
          <span>
            {t("chat:missionControl.stats.total")} {cost}
          </span>
        )}
        {running > 0 && (
          <span className={toned("accent", styles.stat)}>
            <span>
              {running} {t("chat:missionControl.stats.active", { count: running })}
              <Dots />
            </span>
          </span>
        )}
      </span>
    </footer>
  );
}
