/** The task graph of an orchestrator chat (`sessionId`); child agents are chats of their own. */

interface GraphTask {
  sessionId: string;
  taskId: string;
}

export interface TaskGraphRequests {
  "dag:register-child"(child: {
    childSessionId: string;
    parentSessionId: string;
    allowedTools: string[];
    protectedPaths: string[];
  }): void;
  "dag:unregister-child"(child: { childSessionId: string }): void;
  "dag:restore-state"(chatId: string, state: unknown): void;
  "dag:complete-task"(task: GraphTask & { completedBy: string }): void;
  "dag:fail-task"(task: GraphTask & { reason: string }): void;
  "dag:add-tasks"(change: {
    sessionId: string;
    tasks: {
      id: string;
      title: string;
      description: string;
      dependencies: string[];
      splitGeneration?: number;
    }[];
  }): void;
  "dag:rewire-dependencies"(change: GraphTask & { newDeps: string[] }): void;
  "dag:sync-escalation-briefs"(change: { sessionId: string; briefs: unknown }): void;
  "dag:human-action"(action: GraphTask & { action: unknown }): void;
  "dag:paused-action"(action: GraphTask & { action: unknown }): void;
  "dag:retry-failed"(task: GraphTask): void;
  "tdd:run-tests"(testScript: string, project: string): unknown;
}

export interface TaskGraphEvents {
  "dag:tasks-ready"(change: {
    sessionId: string;
    tasks: unknown[];
    replace?: boolean;
    mainTaskSummary?: unknown;
    worktreePath?: unknown;
  }): void;
  "dag:task-completed"(change: GraphTask & { newlyReadyTasks?: unknown[] }): void;
  "dag:task-updated"(change: GraphTask & { task?: Record<string, unknown> }): void;
  "dag:all-complete"(graph: { sessionId: string }): void;
  "dag:tests-ready"(tests: GraphTask & { testScript: string; testDir: string }): void;
  "dag:finding-reported"(
    finding: GraphTask & {
      id?: string;
      severity: string;
      type: string;
      detail: string;
      suggestion?: string;
      timestamp?: number;
    },
  ): void;
  "dag:task-blocked"(task: GraphTask & { report: unknown }): void;
  "dag:revision-verdict"(change: { sessionId: string; verdict: unknown }): void;
  "dag:human-action"(action: GraphTask & { action: unknown }): void;
  "dag:paused-action"(action: GraphTask & { action: unknown }): void;
  "dag:retry-failed"(task: GraphTask): void;
}
