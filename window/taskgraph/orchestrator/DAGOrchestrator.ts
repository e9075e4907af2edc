import type {
  BlockedReport,
  DagFinding,
  DagHumanAction,
  DagPausedAction,
  DagTask,
  EscalationBriefSnapshot,
  RevisionVerdict,
} from "../../../contract";
import type { EscalationBrief } from "../../transcript";
import { dagActions } from "../store/dagStore";
import { buildEscalationBrief, serializeEscalationBrief } from "./brief";
import { isSettled, tasksToStart } from "./decisions";
import { onDiscoveryComplete } from "./discovery";
import { awaitedChat, createTaskEntry, type DagTaskEntry } from "./entry";
import { onImplementationComplete } from "./implementation";
import { cancelAutoRetry, pauseOnHalt } from "./pauses";
import { recover, startOrResume } from "./recovery";
import { applyRevisionVerdict, onRevisionComplete, onSelfReviewComplete, onTaskBlocked } from "./revision";
import { Disposed, Run, type RunConfig, warn } from "./run";
import { applyHumanAction, applyPausedAction, awaitsDecision, retryFailedTask } from "./userActions";

/**
 * Runs the tasks of one plan from its start or resume until `dispose`. Every event becomes a step in one queue. Steps
 * run one at a time, including their test runs, and after each step new tasks start in the free slots.
 */
export class DAGOrchestrator {
  private readonly run: Run;
  private readonly stopListening: () => void;
  private queue: Promise<void> = Promise.resolve();

  constructor(config: RunConfig) {
    const onTurnEnd = (chatId: string) => this.onTurnEnd(chatId);
    this.run = new Run(config, { onTurnEnd, later: (step) => void this.enqueue(step) });
    // Notices the end of turns that the user starts in a child's chat.
    this.stopListening = config.chats.onTurnEnd(onTurnEnd);
    void this.enqueue(() => recover(this.run));
  }

  private enqueue(step: () => unknown): Promise<void> {
    const { run } = this;
    const attempt = async (work: () => unknown) => {
      try {
        if (!run.isDisposed) await work();
      } catch (error) {
        if (!(error instanceof Disposed)) warn("Unhandled error in enqueued operation", error);
      }
    };
    this.queue = this.queue.then(() => attempt(step)).then(() => attempt(() => this.reconcile()));
    return this.queue;
  }

  private withEntry(taskId: string, step: (entry: DagTaskEntry) => unknown): Promise<void> {
    return this.enqueue(() => {
      const entry = this.run.entries.get(taskId);
      return entry && step(entry);
    });
  }

  private async reconcile(): Promise<void> {
    const { run } = this;
    for (;;) {
      run.publish();
      const { tasks } = run.session;
      const starts = tasksToStart(tasks, run.entries).map((taskId) => {
        const entry = run.entries.get(taskId) ?? createTaskEntry(tasks.get(taskId) as DagTask, "queued");
        run.entries.set(taskId, entry);
        return entry;
      });
      if (!starts.length) break;
      // A task that fails to start frees its slot, so the loop looks for another one.
      await run.wait(Promise.all(starts.map((entry) => startOrResume(run, entry))));
    }
    if (isSettled(run.session.tasks, run.entries)) dagActions.onAllComplete(run.sessionId);
  }

  /**
   * A turn's end can be reported several times. The repeats do nothing, because by then the task waits for another chat
   * or turn.
   */
  private onTurnEnd(chatId: string): void {
    const { run } = this;
    const entry = run.links.get(chatId)?.entry;
    if (!entry || run.isDisposed) return;
    run.countCost(chatId);
    void this.enqueue(() => {
      if (awaitedChat(entry) !== chatId || run.isBusy(chatId) || pauseOnHalt(run, entry, chatId)) return;
      if (entry.phase === "implementing") return onImplementationComplete(run, entry, chatId);
      if (entry.phase === "discovery_self_review") return onSelfReviewComplete(run, entry);
      if (entry.phase === "revision_in_progress") return onRevisionComplete(run, entry);
      return onDiscoveryComplete(run, entry, chatId);
    });
  }

  /** Handles tasks whose chat is idle although its turn's end wasn't reported. */
  reconcileTick(): Promise<void> {
    return this.enqueue(() => {
      for (const entry of this.run.entries.values()) {
        const chatId = awaitedChat(entry);
        if (chatId && !this.run.isBusy(chatId)) this.onTurnEnd(chatId);
      }
    });
  }

  /** Shows which agents wait for a permission. Their turns continue once it's granted. */
  noteQuestions(): void {
    const { sessionId, chats, entries, isPresentPlan } = this.run;
    const asksIn = (entry: DagTaskEntry) => {
      const chatId = awaitedChat(entry);
      return chatId && chats.isAsking(chatId) ? chatId : undefined;
    };
    if (isPresentPlan)
      dagActions.patchTasks(
        sessionId,
        [...entries].map(([id, entry]) => [id, { asksInChat: asksIn(entry) }] as const),
      );
  }

  /** The store already has the new tasks. An empty step is enough to start them in the free slots. */
  onTasksReady(): Promise<void> {
    return this.enqueue(() => {});
  }

  /** Changes the entry at once. Otherwise the next `publish` would write the old values back into the store. */
  onTaskUpdated(
    taskId: string,
    { description, testDir, testScript, relevantFiles, testsReady, phase }: Partial<DagTask>,
  ): Promise<void> {
    const entry = this.run.entries.get(taskId);
    if (entry) {
      entry.description = description || entry.description;
      entry.testDir = testDir || entry.testDir;
      entry.testScript = testScript || entry.testScript;
      entry.relevantFiles = relevantFiles ?? entry.relevantFiles;
      entry.testsReady ||= testsReady === true;
      if (phase === "skipped" && !awaitedChat(entry)) {
        cancelAutoRetry(this.run, entry);
        Object.assign(entry, { phase, pauseInfo: undefined });
      }
    }
    return this.enqueue(() => {});
  }

  onFindingReported(taskId: string, finding: DagFinding): void {
    const entry = this.run.entries.get(taskId);
    if (entry) entry.findings = [...entry.findings, finding];
  }

  onTaskBlocked = (taskId: string, report: BlockedReport) =>
    this.withEntry(taskId, (entry) => onTaskBlocked(this.run, entry, report));

  applyRevisionVerdict = (verdict: RevisionVerdict) =>
    this.withEntry(verdict.taskId, (entry) => applyRevisionVerdict(this.run, entry, verdict));

  applyHumanAction = (taskId: string, action: DagHumanAction) =>
    this.withEntry(taskId, (entry) => applyHumanAction(this.run, entry, action));

  applyPausedAction = (taskId: string, action: DagPausedAction) =>
    this.withEntry(taskId, (entry) => applyPausedAction(this.run, entry, action));

  retryFailedTask = (taskId: string) => this.withEntry(taskId, retryFailedTask);

  buildEscalationBrief(taskId: string): EscalationBrief | null {
    const entry = this.run.entries.get(taskId);
    return entry ? buildEscalationBrief(entry, this.run.session) : null;
  }

  collectEscalationBriefSnapshots(): EscalationBriefSnapshot[] {
    return [...this.run.entries.values()].filter(awaitsDecision).map((entry) => ({
      taskId: entry.taskId,
      xml: serializeEscalationBrief(buildEscalationBrief(entry, this.run.session)),
    }));
  }

  getAllTrackedTabs(): string[] {
    return [...this.run.links.keys()];
  }

  /** Starts nothing more. The child chats keep their restrictions until `releaseChildren`. */
  dispose(): void {
    const { run } = this;
    run.isDisposed = true;
    this.stopListening();
    for (const timer of run.autoRetryTimers.values()) clearTimeout(timer);
    run.publish();
  }

  /**
   * Called after the children's turns have ended: counts the cost of these turns and unregisters the chats, which also
   * stops their test runs.
   */
  releaseChildren(): void {
    const { run } = this;
    for (const chatId of this.getAllTrackedTabs()) {
      const { entry } = run.links.get(chatId) ?? {};
      run.countCost(chatId);
      run.unlink(chatId);
      if (!entry || !run.isPresentPlan) continue;
      // Updates only the costs: the user may have changed the task since the stop.
      const { discoveryCost, earlierAttemptsCost, implementationAttempts: implAttemptDetails } = entry;
      dagActions.patchTask(run.sessionId, entry.taskId, {
        discoveryCost,
        earlierAttemptsCost,
        implAttemptDetails,
      });
    }
  }
}
