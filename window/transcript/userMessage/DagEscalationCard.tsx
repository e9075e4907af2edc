/*
 * Draws the card for a plan task that got stuck, from a brief that the caller has already parsed.
 * Data flows one way: the card splits the brief into the issue, the task's place in the plan, the
 * evidence and the ways to resolve it, and gives each part to a Section. Within these, Fact drops
 * rows without a value and Attempt draws one try at the task. Nothing here changes state, and the
 * ways to resolve it are plain text, not buttons.
 */
import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";
import { WarningIcon } from "../../kit";
import styles from "./DagEscalationCard.module.css";
import type { EscalationBrief, PlanTaskRef } from "./escalationBrief";

/**
 * A task without a title appears under its id, so titles "Parse" and "" with ids "a" and "b" give
 * "Parse, b". An empty list gives an empty string, for which Fact draws no row.
 */
const titles = (tasks: readonly PlanTaskRef[]) => tasks.map(({ id, title }) => title || id).join(", ");

/** Everything the user needs to know about a plan's task that got stuck. */
export function DagEscalationCard({ brief }: { brief: EscalationBrief }) {
  const { t } = useTranslation();
  // The reason is left out below when it already ends with the diagnosis, which has its own row.
  // With the reason "Stopped: timeout" and the diagnosis "timeout", only the diagnosis row
  // appears.
  const { taskId, title, issue, planContext, task, evidence, actionMenu } = brief;
  const { attempts, lastTestOutput, discoveryFindings } = evidence;
  // One of the three kinds of evidence is enough for the section. Without this check, a brief with
  // no evidence would show a heading with nothing under it.
  const hasEvidence = attempts.length > 0 || Boolean(lastTestOutput) || discoveryFindings.length > 0;
  return (
    <div className={styles.card} data-testid="dag-escalation-card" data-task-id={taskId}>
      <header className={styles.header}>
        <WarningIcon size={16} />
        <div>
          <div className={styles.kicker}>{t("chat:missionControl.escalationCard.title")}</div>
          <strong>{title}</strong>
        </div>
      </header>
      <Section name="issue" label={t("chat:missionControl.escalationCard.whyStopped")}>
        {!(issue.diagnosis && issue.reason.endsWith(issue.diagnosis)) && <p>{issue.reason}</p>}
        <Fact label={t("chat:missionControl.escalationCard.diagnosisLabel")}>{issue.diagnosis}</Fact>
        <Fact label={t("chat:missionControl.escalationCard.whatToLookAtLabel")}>{issue.whatToLookAt}</Fact>
        <Fact label={t("chat:missionControl.escalationCard.suggestedChangesLabel")}>
          {issue.suggestedChanges}
        </Fact>
      </Section>
      <Section name="plan" label={t("chat:missionControl.escalationCard.inThePlan")}>
        <p>{planContext.mainTaskSummary}</p>
        {task.description && <p>{task.description}</p>}
        <Fact label={t("chat:missionControl.escalationCard.dependsOn")}>
          {titles(planContext.dependencies)}
        </Fact>
        <Fact label={t("chat:missionControl.escalationCard.blocks")}>{titles(planContext.dependents)}</Fact>
      </Section>
      {hasEvidence && (
        <Section name="evidence" label={t("chat:missionControl.escalationCard.evidence")}>
          {attempts.map((attempt) => (
            <Attempt key={attempt.n} attempt={attempt} />
          ))}
          {discoveryFindings.map(({ severity, detail }) => (
            <p key={`${severity}${detail}`}>
              <span className={styles.severity} data-severity={severity}>
                {severity}:
              </span>{" "}
              {detail}
            </p>
          ))}
          {lastTestOutput && (
            <pre className={styles.output} data-testid="dag-escalation-test-output">
              {lastTestOutput}
            </pre>
          )}
        </Section>
      )}
      <Section name="actions" label={t("chat:missionControl.escalationCard.waysToResolve")}>
        {actionMenu.map(({ verb, guidance }) => (
          <p key={verb} data-testid={`dag-escalation-action-${verb}`}>
            {t(`chat:missionControl.escalationCard.actions.${verb}`, guidance)}
          </p>
        ))}
      </Section>
    </div>
  );
}

/**
 * The name goes only into the test id, while the label is the translated heading that the user
 * reads.
 */
const Section = ({ name, label, children }: { name: string; label: string; children: ReactNode }) => (
  <section data-testid={`dag-escalation-${name}`}>
    <h4 className={styles.label}>{label}</h4>
    {children}
  </section>
);

/**
 * An empty or absent value removes the label as well, so callers can pass optional fields without
 * checking them first.
 */
const Fact = ({ label, children }: { label: string; children?: string }) =>
  children ? (
    <p>
      <strong>{label}</strong>
      {children}
    </p>
  ) : null;

/**
 * The test count is left out if the attempt has no result. It gets the passed style only when both
 * numbers agree: 5/5 does, 4/5 gets the failed style. Of the statuses, "failed" is translated and
 * others appear as they are stored.
 */
function Attempt({ attempt }: { attempt: EscalationBrief["evidence"]["attempts"][number] }) {
  const { t } = useTranslation();
  const { n, model, status, testResult } = attempt;
  return (
    <p data-testid={`dag-escalation-attempt-${n}`}>
      {t("chat:missionControl.escalationCard.attempt", { n })} <code>{model}</code> ·{" "}
      {status === "failed" ? t("chat:missionControl.escalationCard.failed") : status}
      {testResult && (
        <>
          {" · "}
          <span className={testResult.passed === testResult.total ? styles.passed : styles.failed}>
            {t("chat:missionControl.escalationCard.tests")} {testResult.passed}/{testResult.total}
          </span>
        </>
      )}
    </p>
  );
}
