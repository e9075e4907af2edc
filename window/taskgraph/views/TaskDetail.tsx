/*
 * Draws the open body of a task's row: what the task waits for or why it ended, its description,
 * the discovery phase, the implementation attempts and a link to the revision chat. TaskDetail
 * hands its three props on to the parts, which read what they need from the task. Buttons act on
 * the plan through dagActions, and OpenTab goes through useOpenChild. The local state is just
 * which sections and test outputs are open, so collapsing the row, which unmounts all this,
 * forgets it.
 */
import { type ReactNode, useState } from "react";
import { type DagTask, type ImplementationAttempt, TASK_ADDITIONS } from "../../../contract";
import { type Translate, useTranslation } from "../../i18n";
import { Button, ChevronDownIcon, ChevronRightIcon, ExternalLinkIcon, TerminalIcon } from "../../kit";
import { MarkdownContent, MarkdownTextSegment } from "../../transcript";
import { childTitle } from "../store/childTitle";
import { dagActions } from "../store/dagStore";
import { ATTEMPT_TONES, attemptsCost, formatDagCost, type Look, lookOf, PHASE_CONFIG } from "./look";
import { Chip, Decisions, Elapsed, ModelChip, Notice, Output, TestChip, toned } from "./marks";
import styles from "./TaskList.module.css";
import { useOpenChild } from "./useOpenChild";
import { HumanReviewPanel, PausedPanel } from "./waitingPanels";

export interface TaskProps {
  /**
   * The session of the plan, not the chat of one of its agents.
   */
  sessionId: string;
  task: DagTask;
  isExecuting: boolean;
}

/** Models read the same description, so its headings are translated only here. */
const withShownHeadings = (description: string, t: Translate): string =>
  description
    .replace(`# ${TASK_ADDITIONS.tester}\n`, `# ${t("chat:dag.additions.tester")}\n`)
    .replaceAll(`# ${TASK_ADDITIONS.reviewer}\n`, `# ${t("chat:dag.additions.reviewer")}\n`);

/**
 * The implementation section is left out until there is an attempt, and the revision line until
 * there is a revision chat. Attempts are keyed by their number, so numbers must be unique within a
 * task.
 */
export function TaskDetail(props: TaskProps) {
  const { t } = useTranslation();
  const { id, title, revisionTabId, implAttemptDetails: attempts = [] } = props.task;
  return (
    <>
      <Standing {...props} />
      <div className={styles.section}>
        <MarkdownContent>
          <MarkdownTextSegment text={withShownHeadings(props.task.description, t)} finalized />
        </MarkdownContent>
      </div>
      <Discovery {...props} />
      {attempts.length > 0 && (
        <Section
          look={PHASE_CONFIG.implementing}
          title={[
            t("chat:missionControl.phases.implementation"),
            t("chat:missionControl.review.attempts", { count: attempts.length }),
            formatDagCost(attemptsCost(attempts)),
          ]}
        >
          {attempts.map((attempt) => (
            <Attempt key={attempt.attempt} {...props} attempt={attempt} />
          ))}
        </Section>
      )}
      {revisionTabId && (
        <div className={styles.section}>
          <div className={styles.line}>
            <span className={styles.title}>{t("chat:missionControl.review.revisionHistory")}</span>
            <OpenTab
              sessionId={props.sessionId}
              chatId={revisionTabId}
              title={childTitle("revision", title)}
              testId={`open-tab-revision-${id}`}
            />
          </div>
        </div>
      )}
    </>
  );
}

/**
 * The first matching case wins, so the order matters: a pause or a review hides an open question,
 * and a question hides the skip or fail reason. A paused task without `pauseInfo` falls through to
 * the later cases.
 */
function Standing({ sessionId, task, isExecuting }: TaskProps) {
  const { t } = useTranslation();
  if (task.phase === "paused" && task.pauseInfo) return <PausedPanel sessionId={sessionId} task={task} />;
  if (task.phase === "human_review") return <HumanReviewPanel sessionId={sessionId} task={task} />;
  // `asksInChat` is the id of the chat that holds the question. It's offered only while the plan
  // runs.
  if (isExecuting && task.asksInChat)
    return (
      <div className={styles.section}>
        <Notice tone="warning">
          <p>{t("chat:subagent.permission.required")}</p>
          <OpenTab
            sessionId={sessionId}
            chatId={task.asksInChat}
            title={task.title}
            testId={`open-question-${task.id}`}
          />
        </Notice>
      </div>
    );
  // The skip reason wins if both are set. With neither, the whole notice is left out, along with
  // its buttons.
  const reason = task.skipReason ?? task.failReason;
  if (!reason) return null;
  // Retry needs a running plan. Skip is offered for a failed task while the plan rests too, but
  // Decisions hides it if another window runs the plan.
  return (
    <div className={styles.section}>
      <Notice tone={task.phase === "skipped" || task.phase === "superseded" ? "grey" : "error"}>
        <p>{reason}</p>
        {task.phase === "failed" && isExecuting && (
          <Button onClick={() => dagActions.retryFailedTask(sessionId, task.id)}>
            {t("common:buttons.retry")}
          </Button>
        )}
        {task.phase === "failed" && (
          <Decisions sessionId={sessionId}>
            <Button onClick={() => dagActions.dispatchPausedAction(sessionId, task.id, { type: "skip" })}>
              {t("common:buttons.skip")}
            </Button>
          </Decisions>
        )}
      </Notice>
    </div>
  );
}

/**
 * Phases in which Discovery shows the live label. It stays a plain string array, because with `as
 * const` TypeScript would let `includes` take no phase but these three.
 */
const DISCOVERING = ["discovery_in_progress", "awaiting_generation_complete", "red_verification"];

function Discovery({ sessionId, task, isExecuting }: TaskProps) {
  const { t } = useTranslation();
  const { id, phase = "pending", discoveryTabId, testDir, testScript } = task;
  // The test result counts as the red tests of discovery only if the task failed before its first
  // attempt. A missing attempt list is treated like an empty one.
  const red =
    phase === "failed" && !task.implAttemptDetails?.length ? task.orchestratorTestResult : undefined;
  // Outside the discovering phases, the status depends just on whether a discovery chat exists. A
  // failed task with a chat therefore reads as complete, a pending one without a chat as not
  // started.
  const atRest = discoveryTabId
    ? "chat:missionControl.detail.complete"
    : "chat:missionControl.detail.notStarted";
  // Makes a term and its value for the list below. A missing path is returned as it is, and React
  // draws nothing for it.
  const path = (label: string, path: string | undefined) =>
    path && (
      <>
        <dt>{label}</dt>
        <dd title={path}>
          <code>{path}</code>
        </dd>
      </>
    );
  // The header keeps the look of `discovery_in_progress` in whatever phase the task is; just the
  // status line inside follows the phase.
  return (
    <Section
      look={PHASE_CONFIG.discovery_in_progress}
      title={[t("chat:missionControl.phases.discovery"), formatDagCost(task.discoveryCost)]}
      beside={
        discoveryTabId && (
          <OpenTab
            sessionId={sessionId}
            chatId={discoveryTabId}
            title={childTitle("discovery", task.title)}
            testId={`open-tab-discovery-${id}`}
          />
        )
      }
    >
      <dl className={styles.values}>
        <dt>{t("chat:missionControl.detail.status")}</dt>
        <dd>{t(DISCOVERING.includes(phase) ? lookOf(task, isExecuting).label : atRest, { count: 1 })}</dd>
        {path(t("chat:missionControl.detail.testDir"), testDir)}
        {path(t("chat:missionControl.detail.testScript"), testScript)}
        {red && (
          <>
            <dt>{t("chat:missionControl.detail.redTests")}</dt>
            <dd>
              <TestChip result={red} suffix={t("chat:missionControl.detail.passedSuffix")} />
            </dd>
          </>
        )}
      </dl>
      {red?.rawOutput && <Output>{red.rawOutput}</Output>}
    </Section>
  );
}

/**
 * `as const` keeps the exact keys as types, which a plain string type would lose. A stopped
 * attempt is labelled as paused instead.
 */
const ATTEMPT_LABELS = {
  running: "chat:dag.phases.running",
  completed: "chat:missionControl.detail.passed",
  failed: "chat:missionControl.stats.failed",
} as const;

function Attempt({ sessionId, task, isExecuting, attempt }: TaskProps & { attempt: ImplementationAttempt }) {
  const { t } = useTranslation();
  const [isOutputShown, showOutput] = useState(false);
  // The attempt's number is renamed, because the prop that holds the whole attempt has the same
  // name.
  const { attempt: number, status, testResult, cost, tabId } = attempt;
  // An attempt can still say `running` after its plan was halted. If the task isn't active, the
  // attempt is shown as paused in the warning tone, and Elapsed gets `isActive` false, so it shows
  // no time for an attempt without an end.
  const isStopped = status === "running" && !lookOf(task, isExecuting).isActive;
  const tone = isStopped ? "warning" : ATTEMPT_TONES[status];
  // Costs are compared with 0 because `cost && …` would print a bare 0. The output button appears
  // if there is raw output or an error; the exit code is shown with them once opened.
  return (
    <div className={toned(tone, styles.attempt)}>
      <div className={styles.facts}>
        #{number}
        <ModelChip attempt={attempt} />
        <Chip tone={tone}>{t(isStopped ? "chat:missionControl.phases.paused" : ATTEMPT_LABELS[status])}</Chip>
        {cost > 0 && <span>{formatDagCost(cost)}</span>}
        <Elapsed attempt={attempt} isActive={!isStopped} />
        {testResult && <TestChip result={testResult} />}
        <span className={styles.links}>
          {(testResult?.rawOutput || testResult?.error) && (
            <Button variant="quiet" aria-expanded={isOutputShown} onClick={() => showOutput(!isOutputShown)}>
              <TerminalIcon size={12} />
              {t(isOutputShown ? "chat:missionControl.detail.hide" : "chat:message.output")}
            </Button>
          )}
          <OpenTab
            sessionId={sessionId}
            chatId={tabId}
            title={childTitle("implementation", task.title, number)}
            testId={`open-tab-impl-${task.id}-${number}`}
          />
        </span>
      </div>
      {isOutputShown && testResult && (
        <>
          <div className={styles.facts}>
            <span>{t("chat:missionControl.detail.testOutputAttempt", { attempt: number })}</span>
            <span>
              {t("chat:missionControl.detail.exitCode")} {testResult.exitCode}
            </span>
          </div>
          {testResult.rawOutput && <Output>{testResult.rawOutput}</Output>}
          {testResult.error && <Notice tone="error">{testResult.error}</Notice>}
        </>
      )}
    </div>
  );
}

/**
 * Starts closed and mounts its children only while open. Closing the implementation section
 * therefore also closes the outputs opened in its attempts.
 */
function Section({
  look: { tone, icon: Icon },
  title,
  beside,
  children,
}: {
  look: Look;
  /**
   * Parts of the heading; empty ones are dropped before joining. With a cost of 0,
   * ["Implementation", "2 attempts", ""] becomes "Implementation · 2 attempts".
   */
  title: string[];
  /**
   * Stands next to the toggle, not inside it, because HTML doesn't allow a button within a button.
   */
  beside?: ReactNode;
  children: ReactNode;
}) {
  const [isOpen, setOpen] = useState(false);
  const Chevron = isOpen ? ChevronDownIcon : ChevronRightIcon;
  return (
    <div className={styles.section}>
      <div className={styles.line}>
        <button
          type="button"
          className={toned(tone, styles.toggle)}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Chevron size={12} />
          <Icon size={13} className={styles.icon} />
          {title.filter(Boolean).join(" · ")}
        </button>
        {beside}
      </div>
      {isOpen && children}
    </div>
  );
}

/**
 * After `sessionId` and `testId` are taken out, `child` holds just `chatId` and `title`, the
 * argument that the function from useOpenChild expects. A click also closes the plan's dashboard.
 */
function OpenTab({
  sessionId,
  testId,
  ...child
}: Record<"sessionId" | "chatId" | "title" | "testId", string>) {
  const { t } = useTranslation();
  const openChild = useOpenChild(sessionId);
  return (
    <Button variant="quiet" data-testid={testId} onClick={() => openChild(child)}>
      {t("chat:missionControl.detail.openTab")}
      <ExternalLinkIcon size={12} />
    </Button>
  );
}
