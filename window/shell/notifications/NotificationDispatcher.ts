import { chatStore } from "../../chat";
import { pendingPermissions } from "../../context";
import { LogCategory, logger } from "../../core";
import { orchestrationService, orchestratorEngine, type WorkflowEvents } from "../../engine";
import { useNotificationQueueStore, useTaskRegistryStore } from "../../notices";

const DEBOUNCE_MS = 200;
const HOLD_LIMIT_MS = 60_000;
/** Shorter than the usual limit, because a command that keeps running is often a server and never ends. */
const HOLD_FOR_COMMANDS_MS = 5000;
const MOST_FAILURES = 3;

type Timer = ReturnType<typeof setTimeout>;

/**
 * Background tasks put their results into their chat's queue. If the chat is idle, this class starts a turn that reads
 * them. The results of parallel tasks are collected first.
 */
export class NotificationDispatcher {
  private stops: (() => void)[] | null = null;
  private readonly pendingTimers = new Map<string, Timer>();
  private readonly hardTimers = new Map<string, Timer>();
  /** by chat: since when its results have been held back */
  private readonly heldSince = new Map<string, number>();
  private readonly inFlight = new Set<string>();
  private readonly wakeFailures = new Map<string, number>();

  start(): () => void {
    const stop = () => this.stop();
    if (this.stops) return stop;
    if (!window.notificationAPI) {
      logger.warn(
        LogCategory.STREAM_PROCESSING,
        "[NotificationDispatcher] notificationAPI not available on window; auto-wake disabled",
      );
      return () => {};
    }
    const recheck = ({ sessionId }: { sessionId: string }) => {
      if (sessionId && pendingCount(sessionId) > 0) this.scheduleDispatch(sessionId);
    };
    const endWell = ({ sessionId }: { sessionId: string }) => {
      this.wakeFailures.delete(sessionId);
      recheck({ sessionId });
    };
    this.stops = [
      chatStore.subscribe(this.lookAgain),
      useTaskRegistryStore.subscribe(this.releaseHeld),
      window.notificationAPI.onEnqueued(({ sessionId }) => this.scheduleDispatch(sessionId)),
      onRun("workflow_completed", endWell),
      onRun("workflow_paused", endWell),
      onRun("workflow_failed", recheck),
      onRun("workflow_cancelled", ({ sessionId }) => {
        clear(this.pendingTimers, sessionId);
        clear(this.hardTimers, sessionId);
        this.inFlight.delete(sessionId);
        this.wakeFailures.delete(sessionId);
      }),
    ];
    return stop;
  }

  stop(): void {
    for (const stop of this.stops ?? []) stop();
    this.stops = null;
    for (const timers of [this.pendingTimers, this.hardTimers])
      for (const chatId of [...timers.keys()]) clear(timers, chatId);
    this.inFlight.clear();
    this.wakeFailures.clear();
  }

  /**
   * Checks the waiting chats again after every change of a chat, because a turn may have ended. Usually nothing waits,
   * so this is cheap. A chat that the user has stopped isn't continued by this.
   */
  private readonly lookAgain = (): void => {
    for (const chatId of useNotificationQueueStore.getState()._cacheBySession.keys())
      if (!this.pendingTimers.has(chatId) && !this.hardTimers.has(chatId) && mayListen(chatId))
        this.scheduleDispatch(chatId, () => !wasStopped(chatId));
  };

  /**
   * Stops waiting when no task is running any more. A task that the user has stopped reports no result that
   * would end the waiting.
   */
  private readonly releaseHeld = (): void => {
    for (const chatId of this.hardTimers.keys())
      if (!this.pendingTimers.has(chatId) && runningTasks(chatId).length === 0) this.scheduleDispatch(chatId);
  };

  /** Several notifications in quick succession cause only one attempt, shortly after the last. */
  private scheduleDispatch(chatId: string, isWanted = () => true): void {
    clear(this.pendingTimers, chatId);
    const timer = setTimeout(() => {
      this.pendingTimers.delete(chatId);
      if (isWanted()) void this.tryDispatch(chatId);
    }, DEBOUNCE_MS);
    this.pendingTimers.set(chatId, timer);
  }

  /** Waits for tasks that are still running, at most `limit` after the first result was held back. */
  private holdForSiblings(chatId: string, limit: number): void {
    const since = (this.hardTimers.has(chatId) && this.heldSince.get(chatId)) || Date.now();
    this.heldSince.set(chatId, since);
    clear(this.hardTimers, chatId);
    const timer = setTimeout(
      () => {
        this.hardTimers.delete(chatId);
        void this.tryDispatch(chatId, { force: true });
      },
      Math.max(0, since + limit - Date.now()),
    );
    this.hardTimers.set(chatId, timer);
  }

  private async tryDispatch(chatId: string, { force = false } = {}): Promise<void> {
    const failures = this.wakeFailures.get(chatId) ?? 0;
    if (failures >= MOST_FAILURES || this.inFlight.has(chatId) || !mayListen(chatId)) return;
    const siblings = force ? [] : runningTasks(chatId);
    if (siblings.length) {
      const areCommands = siblings.every(({ type }) => type === "process");
      return this.holdForSiblings(chatId, areCommands ? HOLD_FOR_COMMANDS_MS : HOLD_LIMIT_MS);
    }

    clear(this.hardTimers, chatId);
    this.inFlight.add(chatId);
    try {
      // If this fails, it puts the results back into the queue.
      await orchestrationService.autoResumeFromNotifications(chatId);
      this.wakeFailures.delete(chatId);
    } catch (error) {
      this.wakeFailures.set(chatId, failures + 1);
      this.logFailure(chatId, failures + 1, error);
      return;
    } finally {
      this.inFlight.delete(chatId);
    }
    if (pendingCount(chatId) > 0) this.scheduleDispatch(chatId);
  }

  private logFailure(chatId: string, count: number, error: unknown): void {
    logger.warn(
      LogCategory.STREAM_PROCESSING,
      `[NotificationDispatcher] Auto-resume threw for session ${chatId} (${count}/${MOST_FAILURES}): ${error}`,
    );
    if (count >= MOST_FAILURES)
      logger.warn(
        LogCategory.STREAM_PROCESSING,
        `[NotificationDispatcher] Suspending auto-wake for session ${chatId} until its workflow completes or is cancelled; queued notifications wait for the next turn`,
      );
  }
}

function onRun<Name extends keyof WorkflowEvents>(
  name: Name,
  listener: (event: WorkflowEvents[Name]) => void,
): () => void {
  orchestratorEngine.on(name, listener);
  return () => orchestratorEngine.off(name, listener);
}

function clear(timers: Map<string, Timer>, chatId: string): void {
  clearTimeout(timers.get(chatId));
  timers.delete(chatId);
}

const pendingCount = (chatId: string): number => useNotificationQueueStore.getState().getPendingCount(chatId);

const runningTasks = (chatId: string) =>
  useTaskRegistryStore
    .getState()
    .getTasksBySession(chatId)
    .filter(({ status }) => status === "running");

/**
 * Whether a turn may be started in the chat: it's idle and has no open question. A draft doesn't count, since the turn
 * leaves it alone. The page must also have the chat open, because it knows the state of other chats too, such as those
 * of routines.
 */
function mayListen(chatId: string): boolean {
  const { getChatStateBySession, getOwnedSessionProject } = chatStore.getState();
  const state = getChatStateBySession(chatId);
  return (
    state !== null &&
    getOwnedSessionProject(chatId) !== null &&
    !state.isGenerating &&
    !state.hasError &&
    !pendingPermissions.hasPending(chatId) &&
    pendingCount(chatId) > 0
  );
}

/** Whether the user stopped the chat's last turn. The stored reply says so in all windows. */
function wasStopped(chatId: string): boolean {
  const { _messagesBySession, getChatStateBySession } = chatStore.getState();
  const last = getChatStateBySession(chatId)?.activeBranchPath?.at(-1);
  const reply = _messagesBySession.get(chatId)?.findLast(({ id }) => id === last);
  return (
    reply !== undefined && "stopReason" in reply.messageData && reply.messageData.stopReason === "user_stop"
  );
}
