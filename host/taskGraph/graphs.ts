import {
  type DagChild,
  type DagTask,
  type EscalationBriefSnapshot,
  type PlannedTask,
  type SavedDagState,
  TEST_RUNS,
} from "../../contract";
import type { Caller } from "../channels";
import type { PlanOwners } from "../chats/planOwners";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import { KeptTests } from "./keptTests";
import { Plan, type Tell } from "./plan";
import type { UnfinishedWork } from "./unfinishedWork";

/**
 * A chat can make a plan of tasks, also called a task graph. Child chats then work on these tasks. This class holds the
 * plans of all chats and their child chats.
 */
export class Graphs {
  /** The key is the id of the chat that made the plan. */
  readonly plans = new Map<string, Plan>();
  readonly keptTests: KeptTests;
  private readonly children = new Map<string, DagChild & Caller>();

  constructor(
    private readonly windows: Pick<Windows, "send" | "onPageGone">,
    private readonly owners: PlanOwners,
    readonly unfinished: Pick<UnfinishedWork, "takeBack">,
    tellUser: TellUser,
  ) {
    this.keptTests = new KeptTests(tellUser);
    windows.onPageGone(({ pageId }) => {
      for (const [id, child] of this.children) if (child.pageId === pageId) this.children.delete(id);
    });
  }

  /**
   * Returns a function that sends a plan's events to the window of Vantre in which the plan runs. If it runs in none,
   * they go to `page`.
   */
  teller(page: Caller | undefined, sessionId: string): Tell {
    const send = this.windows.send.bind(this.windows) as (
      page: Caller,
      channel: string,
      change: object,
    ) => void;
    return (channel, change) => {
      const listener = this.owners.of(sessionId) ?? page;
      if (listener) send(listener, channel, { ...change, sessionId });
    };
  }

  child(chatId: string | undefined): DagChild | undefined {
    return this.children.get(chatId ?? "");
  }

  childrenOf(sessionId: string, taskId?: string) {
    return [...this.children.values()].filter(
      (child) => child.parentSessionId === sessionId && (!taskId || child.taskId === taskId),
    );
  }

  /** Returns the other tasks that have tests, in all running plans. This child chat mustn't change these tests. */
  othersWithTests({ parentSessionId, taskId }: DagChild) {
    const others: { sessionId: string; id: string; testDir: string }[] = [];
    for (const [sessionId, { tasks }] of this.plans) {
      const isOwn = sessionId === parentSessionId;
      if (!isOwn && !this.isRunning(sessionId)) continue;
      for (const { id, testDir } of tasks.values())
        if (testDir && !(isOwn && id === taskId)) others.push({ sessionId, id, testDir });
    }
    return others;
  }

  /** Returns the test folders of other tasks in progress. Commands of this child chat could damage these folders. */
  testsAtWork(child: DagChild): string[] {
    return this.othersWithTests(child).flatMap(({ sessionId, id, testDir }) => {
      // A task that waits for the user is left out, since the user may be changing its tests.
      const isWaiting = this.plans.get(sessionId)?.briefOf(id);
      return isWaiting || !this.childrenOf(sessionId, id).length ? [] : testDir;
    });
  }

  /**
   * Returns a function that tells whether a file belongs to the tests of other tasks than this chat's. While agents work
   * on these tasks, test runs write and delete files there. The folders are known by their names, since an agent runs
   * tests before it has reported where they are.
   */
  othersTests(chatId?: string): (path: string) => boolean {
    const taskId = this.child(chatId)?.taskId;
    const isAnyAtWork = this.children.size > 0;
    return (path) => {
      const parts = path.replaceAll("\\", "/").split(`/${TEST_RUNS}`);
      return isAnyAtWork && parts.length > 1 && !`/${parts[1]}`.includes(`/${taskId}/`);
    };
  }

  setBriefs(sessionId: string, briefs: EscalationBriefSnapshot[]): void {
    const plan = this.plans.get(sessionId);
    plan?.setBriefs(briefs);
    for (const { taskId } of briefs) this.keptTests.forget(plan?.tasks.get(taskId)?.testDir);
  }

  isRunning(sessionId: string): boolean {
    return this.owners.of(sessionId) !== undefined;
  }

  /**
   * Whether a plan has begun and no longer runs. Only the window then knows which of its tasks wait for the user, and
   * tells the host once the plan runs again.
   */
  isStopped(sessionId: string): boolean {
    const plan = this.plans.get(sessionId);
    return plan?.hasBegun === true && !plan.hasEnded && !this.isRunning(sessionId);
  }

  register({ windowId, pageId }: Caller, child: DagChild): void {
    if (this.owners.of(child.parentSessionId)?.windowId !== windowId)
      throw new Error("This window doesn't run the plan.");
    this.children.set(child.childSessionId, { ...child, windowId, pageId });
    const plan = this.plans.get(child.parentSessionId);
    if (!plan) return;
    plan.hasBegun = true;
    const task = plan.tasks.get(child.taskId);
    if (task) task.firstChildId = child.firstChildId;
  }

  /** Whether another window registered this chat. Only the window that runs a plan may remove its chats. */
  isOfOtherWindow({ windowId }: Caller, chatId: string): boolean {
    return (this.children.get(chatId)?.windowId ?? windowId) !== windowId;
  }

  /** Removes a child chat. Returns its task if no other chat works on that task. */
  unregister(chatId: string): PlannedTask | undefined {
    const child = this.children.get(chatId);
    this.children.delete(chatId);
    if (!child || this.childrenOf(child.parentSessionId, child.taskId).length) return undefined;
    return this.plans.get(child.parentSessionId)?.tasks.get(child.taskId);
  }

  /** Loads a saved plan, unless the chat's plan is running and therefore newer. */
  restore(sessionId: string, { tasks }: SavedDagState): void {
    if (this.isRunning(sessionId)) return;
    const plan = new Plan(tasks.map(plannedPart));
    plan.hasBegun = true;
    for (const { discoveryTabId, testsReady } of tasks)
      if (discoveryTabId && testsReady) plan.reported.add(discoveryTabId);
    this.plans.set(sessionId, plan);
  }
}

function plannedPart(task: DagTask): PlannedTask {
  const { id, title, description, dependencies, status, splitGeneration, testDir, testScript } = task;
  const { failReason, skipReason, firstChildId } = task;
  // A task that was started again may still have the reason of an earlier failure.
  const why = status === "failed" || status === "skipped" ? { failReason, skipReason } : {};
  return {
    id,
    title,
    description,
    dependencies,
    status,
    splitGeneration,
    testDir,
    testScript,
    firstChildId,
    ...why,
  };
}
