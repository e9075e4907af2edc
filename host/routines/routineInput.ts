import { isAbsolute } from "node:path";
import {
  hostText,
  type ModelLadderEntry,
  parseJsonRecord,
  type Routine,
  type RoutineInput,
  type RoutineTrigger,
  type RoutineWithTriggers,
  rowOfTrigger,
} from "../../contract";
import { toTrigger } from "./schedule/triggers";

export interface CheckedInput {
  fields: Omit<Routine, "id" | "enabled" | "consecutive_failures" | "app_id">;
  triggers: RoutineTrigger[];
}

/**
 * A routine is a task that an agent does at set times. These fields of a routine may be missing. If one is given, it
 * must be a string: any other value would break the list of routines.
 */
const TEXTS = [
  "name",
  "description",
  "instructions",
  "targetProject",
  "targetBranch",
  "notificationsJson",
  "behaviorJson",
] as const;

/**
 * Checks what was entered for a routine, and throws if it isn't valid. Returns the routine in the form in which it's
 * stored. `before` holds the triggers that the routine has had so far: the times at which it runs.
 */
export function checkInput(input: RoutineInput, before: readonly RoutineTrigger[] = []): CheckedInput {
  const { name, permissionMode, targetProject, triggers } = input;
  const odd = TEXTS.find((key) => typeof (input[key] ?? "") !== "string");
  if (odd) throw new Error(`"${odd}" of a routine must be a text.`);
  if (!name?.trim()) throw new Error(hostText("routineNameless"));
  if (permissionMode !== "readonly" && permissionMode !== "all")
    throw new Error(`The permission "${permissionMode}" isn't known.`);
  if (targetProject && !isAbsolute(targetProject))
    throw new Error("The project must be given by its full path.");
  if (!triggers?.length) throw new Error("A routine needs a trigger.");
  return {
    fields: {
      name: name.trim(),
      description: input.description || null,
      instructions: input.instructions ?? "",
      target_project: targetProject || null,
      target_branch: input.targetBranch || null,
      use_worktree: input.useWorktree ? 1 : 0,
      permission_mode: permissionMode,
      model_preset: withoutKey(input.modelPreset),
      notifications_json: input.notificationsJson ?? null,
      behavior_json: input.behaviorJson ?? null,
    },
    triggers: triggers.map((row) => toTrigger(row, before, Date.now())),
  };
}

/** Takes the provider's key out of a model preset, since keys are stored only in the vault. */
function withoutKey(json: string | null): string | null {
  const preset = parseJsonRecord(json);
  return preset && JSON.stringify({ ...preset, apiKey: undefined });
}

/**
 * `choice` is the user's chosen model, as the setting `selectedModelPreset` holds it. Returns it in the form in which a
 * routine stores its model.
 */
export function modelOfChoice(choice: unknown): string | null {
  const { providerId, modelId, reasoningEffort } = (choice ?? {}) as Partial<ModelLadderEntry>;
  return providerId && modelId
    ? JSON.stringify({ provider_id: providerId, model_id: modelId, reasoning_effort: reasoningEffort })
    : null;
}

export const inputOf = ({ routine, triggers }: RoutineWithTriggers): RoutineInput => ({
  name: routine.name,
  description: routine.description,
  instructions: routine.instructions,
  runsIn: "renderer",
  modelPreset: routine.model_preset,
  targetProject: routine.target_project,
  targetBranch: routine.target_branch,
  useWorktree: routine.use_worktree === 1,
  permissionMode: routine.permission_mode,
  notificationsJson: routine.notifications_json,
  behaviorJson: routine.behavior_json,
  triggers: triggers.map(rowOfTrigger),
});
