/*
 * Lays a panel over the plan's chat with the plan as a graph or a list, the alerts that need the
 * user, and the totals. MissionControl holds the view mode and decides whether the overlay is
 * mounted; Panel draws the content and handles keyboard and focus. Opening, closing and selecting
 * go through the store, so other views can open the panel or select a task too. Selecting a task
 * in the graph leads to the list, because the mode follows the selection.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { ArrowRightIcon, Button, CloseIcon, IconButton, PlanIcon, Segmented, WarningIcon } from "../../kit";
import { chatsThatShow, useOpenRequests } from "../../transcript";
import { dagActions, useDAGForSession } from "../store/dagStore";
import { type DagSession, needsResume, tasksNeedingInput } from "../store/session";
import { listHumanReviewTaskIds, resolutionPosition } from "../store/taskTree";
import { DAGGraph } from "./DAGGraph";
import styles from "./MissionControl.module.css";
import { Notice, Progress, ResolveInChatButton } from "./marks";
import { PlanButtons } from "./PlanButtons";
import { StatsBar } from "./StatsBar";
import { TaskListView } from "./TaskListView";
import { useGrowFromCard } from "./useGrowFromCard";

type Mode = "list" | "graph";

interface PlanProps {
  sessionId: string;
  session: DagSession;
}

/** An overview of the whole plan, which covers the plan's chat. */
export function MissionControl({ sessionId }: { sessionId: string }) {
  const session = useDAGForSession(sessionId);
  const overlay = useRef<HTMLDivElement>(null);
  const [mode, setMode] = useState<Mode>("graph");
  // The overlay is mounted as long as the hook says so, which is separate from the open flag. The
  // flag itself is passed on as data-open.
  const isVisible = useGrowFromCard(overlay, session?.isDashboardOpen ?? false);
  if (!session || !isVisible) return null;
  // Setting state while rendering makes React render again at once, before the graph is shown. The
  // check of the mode is needed to end this; without it the component would render in a loop.
  // While a task is selected, the mode stays list.
  if (session.selectedTaskId && mode !== "list") setMode("list");
  return (
    <div
      ref={overlay}
      className={styles.overlay}
      data-open={session.isDashboardOpen}
      data-testid="mission-control-dashboard"
    >
      <Panel sessionId={sessionId} session={session} mode={mode} onMode={setMode} />
    </div>
  );
}

function Panel({ sessionId, session, mode, onMode }: PlanProps & { mode: Mode; onMode(mode: Mode): void }) {
  const { t } = useTranslation();
  const { counts, tasks, isExecuting } = session;
  const panel = useCoveringFocus();
  // The panel covers the chat, so a request that waits there would go unnoticed without the notice
  // below, whose button closes the panel.
  const isChatAsking = useOpenRequests().some((request) => chatsThatShow(request).includes(sessionId));
  const close = () => dagActions.setDashboardOpen(sessionId, false);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    close();
  };
  // A clicked button may disappear and take the focus with it, so the panel takes the focus back.
  const keepKeyboard = () =>
    setTimeout(() => {
      // The browser falls back to the body when the focused element is removed. The timeout lets
      // the click's update render first, and focus that has moved elsewhere on purpose is left
      // alone. Without this, Escape would no longer reach the panel's key handler.
      if (document.activeElement === document.body) panel.current?.focus();
    });
  // These reviews are recognised by the text of their fail reason, so rewording that message where
  // it is made would remove the banners with their retry and skip buttons.
  const beyondCap = [...tasks.values()].filter(
    ({ phase, failReason }) => phase === "human_review" && failReason?.includes("DAG growth cap"),
  );
  return (
    <section
      ref={panel}
      tabIndex={-1}
      aria-label={t("chat:missionControl.title")}
      className={styles.panel}
      onKeyDown={onKeyDown}
      onClick={keepKeyboard}
    >
      <header className={styles.header}>
        <h2>
          <PlanIcon size={16} />
          {t("chat:missionControl.title")}
        </h2>
        <Segmented
          label={t("chat:missionControl.viewLabel")}
          value={mode}
          onChange={onMode}
          testIdPrefix="dag-view-toggle"
          options={[
            { id: "list", label: t("chat:missionControl.viewList") },
            { id: "graph", label: t("chat:missionControl.viewGraph") },
          ]}
        />
        <span className={styles.close}>
          <PlanButtons sessionId={sessionId} session={session} testIdPrefix="mission-" />
          <IconButton icon={CloseIcon} label={t("chat:missionControl.closeDashboard")} onClick={close} />
        </span>
      </header>
      <div className={styles.top}>
        {isChatAsking && (
          <Notice tone="warning">
            <WarningIcon size={14} />
            <p>{t("chat:missionControl.needsAttention.inputHeader")}</p>
            <Button onClick={close}>
              {t("chat:fileEdit.backToChat")}
              <ArrowRightIcon size={13} />
            </Button>
          </Notice>
        )}
        <NeedsAttentionSummary sessionId={sessionId} session={session} />
        <div className={styles.progress}>
          {counts.settled}/{counts.total} {t("chat:missionControl.tasksSuffix")}
          <Progress counts={counts} isActive={isExecuting} />
        </div>
        {beyondCap.map(({ id, failReason }) => (
          <Notice key={id} tone="warning" data-testid="warning-banner">
            <WarningIcon size={14} />
            <p>{failReason}</p>
            <Button onClick={() => dagActions.dispatchHumanAction(sessionId, id, { type: "retry" })}>
              {t("common:buttons.retry")}
            </Button>
            <Button
              variant="danger"
              onClick={() => dagActions.dispatchHumanAction(sessionId, id, { type: "skip" })}
            >
              {t("common:buttons.skip")}
            </Button>
          </Notice>
        ))}
      </div>
      {mode === "list" ? (
        <TaskListView sessionId={sessionId} session={session} />
      ) : (
        <DAGGraph sessionId={sessionId} session={session} />
      )}
      <StatsBar session={session} />
    </section>
  );
}

/** Moves the focus into the panel, and keeps it out of the chat behind. Closing the panel undoes both. */
function useCoveringFocus() {
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    // Must be read before the panel takes the focus, or the way back would be lost.
    const before = document.activeElement as HTMLElement | null;
    // Depends on the markup: the panel's parent is the overlay, and the last child of the element
    // around the overlay is what gets blocked. Another wrapper or a new last sibling would make
    // inert land on the wrong element.
    const column = panel.current?.parentElement?.parentElement?.lastElementChild;
    panel.current?.focus();
    column?.setAttribute("inert", "");
    return () => {
      // The order matters, since an element inside an inert part can't take the focus. The earlier
      // focus is restored only if nothing else holds it by now.
      column?.removeAttribute("inert");
      if (document.activeElement === document.body) before?.focus();
    };
  }, []);
  return panel;
}

function NeedsAttentionSummary({ sessionId, session }: PlanProps) {
  const { t } = useTranslation();
  const waiting = tasksNeedingInput(session);
  const count = waiting.length;
  if (!count) return null;
  // Human reviews are handled in the chat while the plan executes, so only then is there a
  // position to show. Otherwise the text gives the number of waiting tasks, with a wording of its
  // own for one.
  const reviews = listHumanReviewTaskIds(session.tasks);
  const position = session.isExecuting ? resolutionPosition(reviews, session.resolvingTaskId) : null;
  // The first waiting task that can be decided without resuming the plan. If there is none, or if
  // reviews are open while the plan executes, the button leads to the chat instead of selecting a
  // task.
  const decidable = waiting.find((task) => !needsResume(session, task));
  return (
    <Notice tone="warning" data-testid="dag-needs-attention-summary">
      <WarningIcon size={14} />
      <p>
        {position
          ? t("chat:missionControl.needsAttention.resolving", { ...position })
          : t(
              count === 1
                ? "chat:missionControl.needsAttention.summaryOne"
                : "chat:missionControl.needsAttention.summaryMany",
              { count },
            )}
      </p>
      {!decidable || (session.isExecuting && reviews.length > 0) ? (
        <ResolveInChatButton sessionId={sessionId} />
      ) : (
        <Button onClick={() => dagActions.selectTask(sessionId, decidable.id)}>
          {t("chat:missionControl.needsAttention.resolve")}
          <ArrowRightIcon size={13} />
        </Button>
      )}
    </Notice>
  );
}
