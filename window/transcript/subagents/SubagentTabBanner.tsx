/*
 * Tells whether the agent of this tab is still working and offers a button to stop it, following
 * the task's status in the registry.
 */
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import styles from "./SubagentTabBanner.module.css";

/** Replaces the composer in an agent's tab, since the user can't send messages to an agent. */
export function SubagentTabBanner({ subagentTaskId }: { subagentTaskId: string }) {
  const { t } = useTranslation();
  // A task that isn't in the registry counts as done. The selector returns a boolean, so other
  // changes to the task don't render the banner again.
  const isRunning = useTaskRegistryStore(
    ({ _tasksById }) => _tasksById.get(subagentTaskId)?.status === "running",
  );
  if (!isRunning) return <p className={styles.done}>{t("chat:subagentTab.doneMessage")}</p>;
  // A rejected request is ignored. The banner changes only when the registry reports another
  // status, not on the click.
  const stop = () => window.hostAPI?.ipc?.invoke("task:kill", subagentTaskId).catch(() => {});
  return (
    <div className={styles.running}>
      <span>
        <strong>{t("chat:subagentTab.runningTitle")}</strong> {t("chat:subagentTab.runningHint")}
      </span>
      <Button onClick={() => void stop()}>{t("common:buttons.stop")}</Button>
    </div>
  );
}
