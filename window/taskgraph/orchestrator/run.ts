import type { DagTask, DagTestResult, ModelPreset, PauseInfo, TestFiles } from "../../../contract";
import { isAssistantMessage } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { type ChildRole, childTitle } from "../store/childTitle";
import { childChats, dagActions, sessionOf } from "../store/dagStore";
import type { DagSession } from "../store/session";
import { type DagTaskEntry, failRunningAttempt, statusOf } from "./entry";
import type { Surroundings } from "./surroundings";

const FILE_TOOLS = ["Read", "Edit", "Write", "Bash", "Glob", "Grep"];
const CHILD_TOOLS: Record<ChildRole, string[]> = {
  discovery: [...FILE_TOOLS, "ReportDiscovery", "ReportFinding", "UpdateTask"],
  implementation: [...FILE_TOOLS, "ReportBlocked"],
  revision: [...FILE_TOOLS, "SubmitRevisionVerdict"],
};

export const warn = (what: string, error: unknown): void =>
  logger.warn(LogCategory.CHAT, `[DAGOrchestrator] ${what}: {}`, getErrorMessage(error));

/** Thrown by `wait` after the plan was stopped, to end the current step. */
export class Disposed extends Error {}

export interface RunConfig {
  sessionId: string;
  /** the folder for the plan's tests, with one subfolder for each task */
  runDirFor(task: DagTask): string;
  chats: Surroundings;
}

export interface RunEvents {
  onTurnEnd(chatId: string): void;
  /** adds a step to the queue */
  later(step: () => unknown): void;
}

/** What the steps of a running plan share: its tasks, its child chats and the calls to the host. */
export class Run {
  readonly entries = new Map<string, DagTaskEntry>();
  readonly links = new Map<string, { entry: DagTaskEntry; role: ChildRole }>();
  /** the test files as they were after each task's last test run */
  private readonly presentTests = new Map<DagTaskEntry, TestFiles | undefined>();
  readonly autoRetryTimers = new Map<string, ReturnType<typeof setTimeout>>();
  readonly sessionId: string;
  readonly chats: Surroundings;
  isDisposed = false;
  private readonly planNumber: number;
  /** chats whose turn has been started and hasn't ended */
  private readonly sending = new Set<string>();
  private readonly countedMessageIds = new Set<string>();

  constructor(
    readonly config: RunConfig,
    readonly events: RunEvents,
  ) {
    this.sessionId = config.sessionId;
    this.chats = config.chats;
    this.planNumber = this.session.planNumber;
  }

  get session(): DagSession {
    return sessionOf(this.sessionId) as DagSession;
  }

  /** False once another plan has replaced this one. Its tasks may have the same ids. */
  get isPresentPlan(): boolean {
    return this.session.planNumber === this.planNumber;
  }

  taskOf({ taskId }: DagTaskEntry): DagTask {
    return this.session.tasks.get(taskId) as DagTask;
  }

  titleOf(taskId: string): string {
    return this.session.tasks.get(taskId)?.title ?? taskId;
  }

  publish(): void {
    if (!this.isPresentPlan) return;
    dagActions.patchTasks(
      this.sessionId,
      [...this.entries].map(([id, entry]) => [id, statusOf(entry)] as const),
    );
  }

  /** Steps must wait through this method: it updates the views first, and ends the step if the plan was stopped. */
  async wait<T>(work: Promise<T>): Promise<T> {
    this.publish();
    await work.catch(() => {});
    if (this.isDisposed) throw new Disposed();
    return work;
  }

  /** Returns an error text when the host couldn't run the tests. */
  async runTests(entry: DagTaskEntry): Promise<DagTestResult | string> {
    const { worktreePath, projectPath } = this.session;
    const { testScript = "", testDir, failedTests: files } = entry;
    const run = window.hostAPI.ipc.invoke(
      "tdd:run-tests",
      testScript,
      worktreePath ?? projectPath,
      testDir ? { testDir, files } : undefined,
    );
    const answer = await this.wait(run.catch((error) => getErrorMessage(error)));
    if (typeof answer === "string") return answer;
    const { testFiles, ...result } = answer;
    this.presentTests.set(entry, testFiles);
    // Uses the files as they are after the run: the script may write logs among them, which mustn't count as a change.
    if (!result.error && (result.passed === 0 || (files && !result.changedTests))) this.trustTests(entry);
    return result;
  }

  /**
   * Remembers the test files of the last run. From now on, only these can complete the task, so they must have failed
   * once.
   */
  trustTests(entry: DagTaskEntry): void {
    entry.failedTests = this.presentTests.get(entry);
  }

  /** Whether the tests are unchanged since they failed. */
  async haveTestsFailed({ testDir, failedTests: files }: DagTaskEntry): Promise<boolean> {
    if (!testDir || !files) return false;
    const changed = window.hostAPI.ipc.invoke("tdd:changed-tests", { testDir, files });
    return (await this.wait(changed.catch(() => ["?"]))).length === 0;
  }

  /** Opens a child chat and registers its restrictions with the host; undefined when either fails. */
  async openChild(entry: DagTaskEntry, role: ChildRole, model: ModelPreset) {
    const title = childTitle(role, this.titleOf(entry.taskId));
    const chatId = await this.wait(this.chats.openChat(title, model));
    entry.firstChildId ??= chatId;
    return chatId && (await this.link(entry, role, chatId)) ? chatId : undefined;
  }

  /** Reconnects a chat of an earlier run. Its cost is already counted. */
  async adoptChild(entry: DagTaskEntry, role: ChildRole, chatId: string): Promise<boolean> {
    if (!(await this.link(entry, role, chatId))) return false;
    await this.wait(
      this.chats.reopenChat(chatId).catch((error) => warn("A child's chat could not be read", error)),
    );
    for (const { id } of this.chats.messagesOf(chatId)) this.countedMessageIds.add(id);
    return true;
  }

  /**
   * Registers a child's restrictions with the host. Without them the child could change its tests and couldn't report,
   * so it isn't used if this fails.
   */
  private async link(entry: DagTaskEntry, role: ChildRole, chatId: string): Promise<boolean> {
    const { taskId, testDir, testScript, firstChildId } = entry;
    this.links.set(chatId, { entry, role });
    childChats.add(chatId);
    try {
      await this.wait(
        window.hostAPI.ipc.invoke("dag:register-child", {
          childSessionId: chatId,
          parentSessionId: this.sessionId,
          taskId,
          firstChildId,
          allowedTools: CHILD_TOOLS[role],
          ...(role === "implementation" &&
            testDir &&
            testScript && { protectedPaths: { testDir, testScript } }),
        }),
      );
      return true;
    } catch (error) {
      if (error instanceof Disposed) throw error;
      this.unlink(chatId);
      warn("A child could not be registered", error);
      return false;
    }
  }

  unlink(chatId: string): void {
    this.links.delete(chatId);
    childChats.delete(chatId);
    window.hostAPI.ipc.invoke("dag:unregister-child", { childSessionId: chatId }).catch(() => {});
  }

  unlinkChildrenOf(entry: DagTaskEntry): void {
    for (const [chatId, link] of this.links) if (link.entry === entry) this.unlink(chatId);
  }

  /**
   * Starts a child's turn without waiting for its end. `onFailure` is the reason with which the task fails, or a step
   * to run instead.
   */
  send(chatId: string, text: string, onFailure: string | (() => unknown)): void {
    const link = this.links.get(chatId);
    if (!link) return;
    const { entry, role } = link;
    const { phase } = entry;
    const { worktreePath, projectPath } = this.session;
    this.sending.add(chatId);
    this.chats.send(chatId, text, role, worktreePath ?? projectPath).then(
      () => {
        this.sending.delete(chatId);
        this.events.onTurnEnd(chatId);
      },
      (error) =>
        this.events.later(() => {
          this.sending.delete(chatId);
          if (entry.phase !== phase) return;
          return typeof onFailure === "string"
            ? this.park(entry, "failed", `${onFailure}: ${getErrorMessage(error)}`)
            : onFailure();
        }),
    );
  }

  isBusy(chatId: string): boolean {
    return this.sending.has(chatId) || this.chats.isGenerating(chatId);
  }

  /** False for a deleted chat. */
  hasConversation(chatId: string | undefined): chatId is string {
    return chatId !== undefined && this.chats.messagesOf(chatId).length > 0;
  }

  repliesIn(chatId: string) {
    return this.chats.messagesOf(chatId).filter(isAssistantMessage);
  }

  /** Adds the cost of a chat's new replies to the attempt that they belong to. */
  countCost(chatId: string): void {
    const link = this.links.get(chatId);
    if (!link) return;
    let amount = 0;
    for (const { id, messageData } of this.repliesIn(chatId)) {
      if (!messageData.cost?.amount || this.countedMessageIds.has(id)) continue;
      this.countedMessageIds.add(id);
      amount += messageData.cost.amount;
    }
    if (!amount) return;
    const { entry, role } = link;
    const attempts = entry.implementationAttempts;
    const at = attempts.findLastIndex(({ tabId }) => tabId === chatId);
    if (role !== "implementation") entry.discoveryCost += amount;
    else if (at < 0) entry.earlierAttemptsCost += amount;
    else
      entry.implementationAttempts = attempts.with(at, { ...attempts[at], cost: attempts[at].cost + amount });
  }

  /**
   * Stops a task and shows the user the reason. Every early end of a task must go through here. The host isn't told,
   * because the plan keeps running.
   */
  park(entry: DagTaskEntry, phase: "failed" | "human_review", reason: string): void;
  park(entry: DagTaskEntry, phase: "paused", reason: string, pause: PauseInfo): void;
  park(entry: DagTaskEntry, phase: DagTaskEntry["phase"], reason: string, pause?: PauseInfo): void {
    // A paused attempt continues later, so it hasn't failed.
    if (!pause) failRunningAttempt(entry);
    entry.phase = phase;
    entry.failureReason = reason;
    entry.pauseInfo = pause;
    // The user may want to skip the task, which the host allows only if no chat is registered for it. A retry
    // opens new chats anyway.
    if (phase === "failed") this.unlinkChildrenOf(entry);
  }

  /**
   * Reports the end of a task that was completed or skipped. The host then sends the tasks that may start, and takes
   * back what the agents have changed, unless the tests pass: the user may skip a task because it's done.
   */
  release(entry: DagTaskEntry): void {
    const { sessionId } = this;
    const { worktreePath, projectPath } = this.session;
    const { taskId, firstChildId, currentImplementationTabId, lastTestResult } = entry;
    const doneIn = lastTestResult?.allPassed ? (currentImplementationTabId ?? firstChildId) : undefined;
    if (doneIn) entry.firstChildId = undefined;
    window.hostAPI.ipc
      .invoke("dag:complete-task", {
        sessionId,
        taskId,
        completedBy: "DAGOrchestrator",
        doneIn,
        projectPath: worktreePath ?? projectPath,
      })
      .catch((error) => warn("A task's end could not be told", error));
    this.unlinkChildrenOf(entry);
  }
}
