import type { RoutinePermission, TriggerRow } from "../../../contract";

/** What the editor of a new routine begins with. */
export interface RoutineDraft {
  name?: string;
  description?: string | null;
  instructions?: string;
  /** an empty list counts as none */
  triggers?: TriggerRow[];
  targetProject?: string;
  targetBranch?: string;
  useWorktree?: boolean;
  permissionMode?: RoutinePermission;
}

/** The studio page that a view was opened from, and that the way back leads to. */
interface ViewOrigin {
  kind: "project";
  path: string;
}

export type RoutinesView =
  | { kind: "list" }
  | { kind: "detail"; routineId: string; from?: ViewOrigin }
  | { kind: "editor"; routineId?: string; prefill?: RoutineDraft; from?: ViewOrigin };
