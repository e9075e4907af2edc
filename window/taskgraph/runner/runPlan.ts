/*
 * Connects one plan to the host, a one-second timer and its own chat for as long as it runs. Host
 * events about this chat go straight to the orchestrator, while the timer handles what no event
 * announces: reconciling, noting questions, sending changed escalation briefs and moving a
 * resolution in the chat forward. The returned function takes it all down in order: the inputs
 * stop first, then the state is saved, and the children are aborted before they are released.
 */
import type { TaskGraphEvents } from "../../../contract";
import { chatStore, type TabStore } from "../../chat";
import { abortSessionWorkflow } from "../../composer";
import { DAGOrchestrator } from "../orchestrator/DAGOrchestrator";
import { createRunDir } from "../orchestrator/runDir";
import { dagActions, sessionOf } from "../store/dagStore";
import { saveDagStateNow } from "../store/savedState";
import type { DagSession } from "../store/session";
import { createChildChats } from "./childChats";
import { groupPlanTabs, planTitleOf } from "./planGroup";
import { createResolutionDriver } from "./resolution";

const TICK_MS = 1000;
/**
 * With a tick of 1000 ms, the orchestrator reconciles on ticks 3, 6, 9 and so on, about every
 * three seconds.
 */
const TICKS_A_HEARTBEAT = 3;

/** Runs a plan until the returned function is called. That function resolves when the plan's children have stopped. */
export function runPlan(sessionId: string, session: DagSession, tabStore: TabStore): () => Promise<void> {
  const { ipc } = window.hostAPI;
  const stopNaming = groupPlanTabs(sessionId, tabStore);
  const chats = createChildChats(sessionId, tabStore);
  const runDirFor = createRunDir(planTitleOf(sessionId, tabStore), session);
  const orchestrator = new DAGOrchestrator({ sessionId, chats, runDirFor });

  // Holds the text of the list sent last. It starts as an empty list, so a plan without briefs
  // sends nothing, not even when it ends.
  let syncedBriefs = "[]";
  function syncBriefs(briefs = orchestrator.collectEscalationBriefSnapshots()): void {
    const text = JSON.stringify(briefs);
    if (text === syncedBriefs) return;
    syncedBriefs = text;
    ipc.invoke("dag:sync-escalation-briefs", { sessionId, briefs }).catch(() => {});
  }

  const on = <C extends keyof TaskGraphEvents>(
    channel: C,
    handle: (change: Parameters<TaskGraphEvents[C]>[0]) => unknown,
  ) =>
    ipc.on(channel, ((_event: unknown, change: Parameters<TaskGraphEvents[C]>[0]) => {
      // The channels carry events for other plans too, so those with another chat's id are dropped
      // here.
      if (change.sessionId === sessionId) handle(change);
    }) as never);
  const listeners = [
    on("dag:tasks-ready", () => orchestrator.onTasksReady()),
    on("dag:task-updated", ({ taskId, task }) => orchestrator.onTaskUpdated(taskId, task)),
    on("dag:tests-ready", ({ taskId, testDir, testScript }) =>
      orchestrator.onTaskUpdated(taskId, { testDir, testScript, testsReady: true }),
    ),
    on("dag:finding-reported", (finding) => orchestrator.onFindingReported(finding.taskId, finding)),
    on("dag:task-blocked", ({ taskId, report }) => orchestrator.onTaskBlocked(taskId, report)),
    on("dag:revision-verdict", ({ verdict }) => orchestrator.applyRevisionVerdict(verdict)),
    on("dag:human-action", ({ taskId, action }) => orchestrator.applyHumanAction(taskId, action)),
    on("dag:paused-action", ({ taskId, action }) => orchestrator.applyPausedAction(taskId, action)),
    on("dag:retry-failed", ({ taskId }) => orchestrator.retryFailedTask(taskId)),
  ];

  // Child chats have every permission, so the plan stops when the user takes permissions from its own chat.
  const modeNow = () => chatStore.getState().getChatStateBySession(sessionId)?.permissionMode;
  let mode = modeNow();
  const stopWatchingMode = chatStore.subscribe(() => {
    const before = mode;
    // If the chat's state is gone, the last known mode stays, so a missing chat doesn't count as a
    // loss of permissions. The comparison below relies on lower values meaning fewer permissions.
    mode = modeNow() ?? before;
    if (before !== undefined && mode !== undefined && mode < before) dagActions.stopDAG(sessionId);
  });

  const driveResolution = createResolutionDriver(sessionId, orchestrator);
  let ticks = 0;
  const timer = setInterval(() => {
    if (++ticks % TICKS_A_HEARTBEAT === 0) void orchestrator.reconcileTick();
    orchestrator.noteQuestions();
    syncBriefs();
    driveResolution();
  }, TICK_MS);

  return async () => {
    clearInterval(timer);
    for (const stop of [...listeners, stopNaming, stopWatchingMode]) stop();
    orchestrator.dispose();
    // Passes an empty list instead of asking the orchestrator, so the host drops any briefs it
    // still holds for this plan.
    syncBriefs([]);
    saveDagStateNow(sessionId);
    const children = orchestrator.getAllTrackedTabs();
    // After a stop or cancel, the plan's own chat is aborted along with its children. After a
    // normal end it's left alone, so its current turn can go on.
    const { isCancelled, isInterrupted } = sessionOf(sessionId) ?? {};
    const working = isCancelled || isInterrupted ? [...children, sessionId] : children;
    // Waits for all aborts even if one fails, so the release and the purge below still happen.
    await Promise.allSettled(
      working.filter(chats.isGenerating).map((chatId) => abortSessionWorkflow(chatId)),
    );
    orchestrator.releaseChildren();
    const { tabs } = tabStore.getState();
    // A child that still has a tab keeps its messages for the user to read. The tabs are looked up
    // after the aborts, so one closed meanwhile counts as closed.
    for (const chatId of children)
      if (!tabs.some(({ id }) => id === chatId)) chatStore.getState().purgeSession(chatId);
  };
}
