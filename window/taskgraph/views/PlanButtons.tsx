import { type ReactNode, useRef } from "react";
import { useTranslation } from "../../i18n";
import { Button, PlayIcon, passFocusOn, StopIcon } from "../../kit";
import { dagActions } from "../store/dagStore";
import type { DagSession } from "../store/session";
import styles from "./DAGPlanCard.module.css";

interface PlanButtonsProps {
  sessionId: string;
  session: DagSession;
  /** set only where the user can read what the plan's tasks will do */
  canApprove?: boolean;
  /** shown between the start and stop buttons */
  children?: ReactNode;
  testIdPrefix?: string;
}

export function PlanButtons({
  sessionId,
  session,
  canApprove,
  children,
  testIdPrefix = "",
}: PlanButtonsProps) {
  const { t } = useTranslation();
  const { isInterrupted, isExecuting } = session;
  const group = useRef<HTMLSpanElement>(null);
  // After a click, moves the focus to the button that replaces the clicked one: Resume, or else the last one.
  const keepFocus = () =>
    passFocusOn(group.current, () =>
      [`[data-testid=${testIdPrefix}resume-dag]`, "button:last-child"]
        .map((one) => group.current?.querySelector<HTMLElement>(one))
        .find((button) => button),
    );
  return (
    <span ref={group} className={styles.buttons} onClickCapture={keepFocus}>
      {canApprove && (
        <Button
          variant="primary"
          data-testid="execute-plan"
          onClick={() => dagActions.approvePlan(sessionId)}
        >
          <PlayIcon size={13} />
          {t("chat:missionControl.executePlan")}
        </Button>
      )}
      {isInterrupted && (
        <Button
          variant="primary"
          data-testid={`${testIdPrefix}resume-dag`}
          onClick={() => dagActions.resumePlan(sessionId)}
        >
          <PlayIcon size={13} />
          {t("chat:missionControl.resumeExecution")}
        </Button>
      )}
      {children}
      {isExecuting && (
        <Button data-testid={`${testIdPrefix}stop-dag`} onClick={() => dagActions.stopDAG(sessionId)}>
          <StopIcon size={12} />
          {t("chat:missionControl.stop")}
        </Button>
      )}
    </span>
  );
}
