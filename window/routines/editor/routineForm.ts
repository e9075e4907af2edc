/*
 * Turns a stored routine or a draft into the state of the editor's form, and that state into the
 * input for saving. The form holds empty strings where the input has null, and the way back trims
 * the text and restores null.
 */
import {
  DEFAULT_TRIGGER_TIME,
  localTimeZone,
  type ModelPreset,
  parseJsonRecord,
  type RoutineBehavior,
  type RoutineInput,
  type RoutineNotifications,
  type RoutinePermission,
  type RoutineWithTriggers,
  readRoutineBehavior,
  readRoutineNotifications,
  rowOfTrigger,
  type TriggerRow,
} from "../../../contract";
import { defaultModel } from "../parts/defaultModel";
import type { RoutineDraft } from "../stores/routinesView";

export interface RoutineForm {
  name: string;
  description: string;
  instructions: string;
  /** empty for the project that is open when the routine runs */
  project: string;
  /** empty for the checked-out branch */
  branch: string;
  /** kept even while the project can't have a worktree */
  wantsWorktree: boolean;
  permission: RoutinePermission;
  model: ModelPreset | null;
  /** the keys stay the same when a row is removed */
  triggers: { key: string; row: TriggerRow }[];
  notifications: RoutineNotifications;
  behavior: RoutineBehavior;
}

export interface FormFieldsProps {
  form: RoutineForm;
  change(fields: Partial<RoutineForm>): void;
}

/**
 * Makes a new key at each call, so call it once when a row enters the form. A later change must
 * reuse the key, or React would mount the row anew and lose the focus.
 */
export const keyed = (row: TriggerRow) => ({ key: crypto.randomUUID(), row });

export function initialForm(
  existing: RoutineWithTriggers | null,
  prefill: RoutineDraft,
  openProject: string,
): RoutineForm {
  const routine = existing?.routine;
  // A stored routine's triggers win even if there are none; the draft's are then ignored. An empty
  // result gets one default trigger below.
  const rows = existing?.triggers.map(rowOfTrigger) ?? prefill.triggers ?? [];
  // A stored routine without a project stays without one. The open project is filled in just for a
  // new routine whose draft names none.
  return {
    name: routine?.name ?? prefill.name ?? "",
    description: routine?.description ?? prefill.description ?? "",
    instructions: routine?.instructions ?? prefill.instructions ?? "",
    project: (routine ? routine.target_project : (prefill.targetProject ?? openProject)) ?? "",
    branch: routine?.target_branch ?? prefill.targetBranch ?? "",
    wantsWorktree: routine ? routine.use_worktree === 1 : prefill.useWorktree === true,
    permission: routine?.permission_mode ?? prefill.permissionMode ?? "all",
    model: routine?.model_preset ? parseJsonRecord<ModelPreset>(routine.model_preset) : defaultModel(),
    triggers:
      rows.length > 0
        ? rows.map(keyed)
        : [keyed({ kind: "weekdays", params: { time: DEFAULT_TRIGGER_TIME } })],
    notifications: readRoutineNotifications(routine),
    behavior: readRoutineBehavior(routine),
  };
}

/**
 * `hasBranches` switches off the worktree in the input alone, so the wish in the form survives.
 * Triggers without a time zone get the window's, while an existing zone is kept.
 */
export const inputOfForm = (form: RoutineForm, hasBranches: boolean): RoutineInput => ({
  name: form.name.trim(),
  description: form.description.trim() || null,
  instructions: form.instructions,
  runsIn: "renderer",
  modelPreset: form.model && JSON.stringify(form.model),
  targetProject: form.project.trim() || null,
  targetBranch: form.branch.trim() || null,
  useWorktree: form.wantsWorktree && hasBranches,
  permissionMode: form.permission,
  notificationsJson: JSON.stringify(form.notifications),
  behaviorJson: JSON.stringify(form.behavior),
  triggers: form.triggers.map(({ row }) => ({ ...row, tz: row.tz ?? localTimeZone() })),
});
