import type { RoutinePermission, TriggerRow } from "../../../contract";

/** The initial values for the editor of a new routine. */
export interface RoutineDraft {
  name?: string;
  description?: string | null;
  instructions?: string;
  /** an empty list is treated like a missing one */
  triggers?: TriggerRow[];
  targetProject?: string;
  targetBranch?: string;
  useWorktree?: boolean;
  permissionMode?: RoutinePermission;
  /** it was made from the user's words, so it's kept like a form that they have changed */
  isBegun?: true;
}

/** The studio page from which a view was opened, for the back button. */
interface ViewOrigin {
  kind: "project";
  path: string;
}

export type RoutinesView =
  | { kind: "list" }
  | { kind: "detail"; routineId: string; from?: ViewOrigin }
  | { kind: "editor"; routineId?: string; prefill?: RoutineDraft; from?: ViewOrigin };
