/*
 * Renders a button that switches from a child's chat to the chat of its plan and opens mission
 * control there.
 */
import { useTabActions } from "../../chat";
import { useTranslation } from "../../i18n";
import { PlanIcon } from "../../kit";
import { dagActions } from "../store/dagStore";
import styles from "./DAGPlanCard.module.css";

/** In a child's chat: a button that leads back to the plan in mission control. */
export function ParentTaskPill({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const { handleSelectTab } = useTabActions();
  // The session id is that of the plan's chat, not of the child on screen, so both calls concern
  // the same parent.
  const goBack = () => {
    handleSelectTab(sessionId);
    dagActions.setDashboardOpen(sessionId, true);
  };
  return (
    <div className={styles.pillPlace}>
      <button type="button" className={styles.pill} data-testid="parent-task-pill" onClick={goBack}>
        <PlanIcon size={13} />
        {t("chat:missionControl.parentPill.returnToPlan")}
      </button>
    </div>
  );
}
