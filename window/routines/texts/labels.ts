import {
  type ModelPreset,
  type ModelProvider,
  parseJsonRecord,
  type Routine,
  type RoutineRun,
  type RoutineTrigger,
} from "../../../contract";
import { isLocalModelId } from "../../catalogue";
import { i18n } from "../../i18n";
import { needs } from "../needs";

export type RoutineStatus = "active" | "paused" | "failing" | "done";

/** "done" means that the routine has no further runs, and that its last one isn't still running. */
export function routineStatus(
  { id, consecutive_failures, enabled }: Routine,
  triggers: readonly RoutineTrigger[] = [],
  runs: readonly RoutineRun[] = [],
): RoutineStatus {
  if (consecutive_failures > 0) return "failing";
  if (!enabled) return "paused";
  const isSpent = triggers.length > 0 && triggers.every((trigger) => !trigger.enabled);
  const isRunning = runs.some(({ routine_id, status }) => routine_id === id && status === "running");
  return isSpent && !isRunning ? "done" : "active";
}

export const projectDisplayName = (path: string | null | undefined): string =>
  (path && (needs.studioProjectName(path) ?? path.split(/[/\\]/).findLast(Boolean))) ||
  i18n.t("routines:project.currentProject");

export function runNowRefusalText(reason: string): string {
  if (reason === "already running") return i18n.t("routines:error.alreadyRunning");
  return i18n.t(reason === "at capacity" ? "routines:error.atCapacity" : "routines:error.runFailed");
}

const UUID_PATTERN = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export function modelPresetLabel(
  preset: Partial<ModelPreset> | null,
  providers: readonly ModelProvider[],
): string | null {
  if (!preset) return null;
  const provider = providers.find(({ id }) => id === preset.provider_id);
  const model = provider?.models.find(({ id }) => id === preset.model_id);
  const listedName = model?.displayName || model?.name;
  if (listedName) return provider?.name ? `${provider.name} ${listedName}` : listedName;
  // Ignores fields that aren't text: the host stores presets unchecked, and such a value would crash every view that
  // shows it.
  const isReadable = (value: unknown): value is string =>
    typeof value === "string" && value !== "" && !UUID_PATTERN.test(value) && !isLocalModelId(value);
  const name = [preset.displayName, preset.name, preset.model, preset.model_id].find(isReadable);
  // If a local model's name is unknown, its provider's name is shown.
  return name ?? (isLocalModelId(preset.model_id) ? provider?.name : null) ?? null;
}

export const modelPresetJsonLabel = (
  json: string | null,
  providers: readonly ModelProvider[],
): string | null => modelPresetLabel(parseJsonRecord<Partial<ModelPreset>>(json), providers);
