/** A plan that the user approved, as it is stored beside a chat. */

/** A task of the plan that the user approved. */
export interface PlanTask {
  id: string;
  title?: string;
  status: "pending" | "in_progress" | "completed" | "skipped" | (string & {});
  result?: unknown;
  [field: string]: unknown;
}

export interface ApprovedPlan {
  tasks: PlanTask[];
  currentTaskIndex: number;
  approval?: boolean;
  [field: string]: unknown;
}

export interface ApprovedPlanRecord {
  plan: ApprovedPlan;
  metadata: Record<string, unknown> | null;
}

export interface ApprovedTestPlanRecord {
  testPlan: { tasks?: unknown[]; [field: string]: unknown };
  metadata: Record<string, unknown> | null;
}
