/** Plans that the user approved, as stored beside a chat. */

export interface PlanTask {
  id: string;
  title?: string;
  /**
   * Any other string is allowed too, so code that tells the four apart needs a default case.
   */
  status: "pending" | "in_progress" | "completed" | "skipped" | (string & {});
  result?: unknown;
  /**
   * Further fields are kept as `unknown`, so check their type before use.
   */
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
