import type { InstalledLocalModel, LocalEngineState, ModelPreset } from "../../contract";

/** Functions for models that the local engine has installed. Their files are at "…/local-models/<model>/<file>". */

type Served = Partial<Pick<ModelPreset, "model" | "provider" | "displayName">>;

const INSTALLED_FILE = /[\\/]local-models[\\/]([^\\/]+)[\\/][^\\/]+$/;

/** The name of the model's folder, which the local engine uses as its id; null for other models. */
export const localModelDirName = (preset: Served | null | undefined): string | null =>
  INSTALLED_FILE.exec(preset?.model ?? "")?.[1] ?? null;

export const isInstalledLocalModel = (preset: Served | null | undefined): boolean =>
  localModelDirName(preset) !== null;

/** The model's name without its provider, or the file's name without folder and extension. */
export function localModelLabel(preset: Served): string {
  const provider = preset.provider?.trim() ?? "";
  const name = preset.displayName?.trim() ?? "";
  const label = provider && name.startsWith(provider) ? withoutLead(name.slice(provider.length)) : name;
  if (label) return label;
  const model = preset.model ?? "";
  return isInstalledLocalModel(preset) ? model.replace(/^.*[\\/]/, "").replace(/\.gguf$/i, "") : model;
}

const withoutLead = (text: string): string => text.replace(/^\s*[·:-]?\s*/, "");

export type LocalEngineReason = "local_engine_starting" | "local_engine_stopped" | "local_model_uninstalled";

export interface LocalEngineOption {
  localEngine?: Pick<LocalEngineState, "modelId" | "status"> | null;
  installed?: readonly Pick<InstalledLocalModel, "modelId">[] | null;
}

/**
 * Why a local model can't be used now. This is for models that their provider doesn't list yet, so an engine
 * that already runs the model counts as still starting.
 */
export function localEngineUnavailabilityReason(
  folder: string | null,
  { localEngine: engine, installed }: LocalEngineOption,
): LocalEngineReason {
  if (engine && engine.modelId === folder && ["ready", "starting", "restarting"].includes(engine.status))
    return "local_engine_starting";
  return installed?.every(({ modelId }) => modelId !== folder)
    ? "local_model_uninstalled"
    : "local_engine_stopped";
}

/** Makes an id that is always the same for a provider and model name: a 64-bit FNV-1a hash of both. */
export function localModelId(providerId: string, modelName: string): string {
  const text = `${providerId}\0${modelName}`;
  let hash = 0xcbf29ce484222325n;
  for (let index = 0; index < text.length; index++)
    hash = BigInt.asUintN(64, (hash ^ BigInt(text.charCodeAt(index))) * 1099511628211n);
  return `local-${hash.toString(16).padStart(16, "0")}`;
}

/**
 * Whether a text is an id made by `localModelId`. Saved choices may contain only the id, because only the
 * server knows the model's name.
 */
export const isLocalModelId = (text: string | undefined): boolean => /^local-[\da-f]{16}$/.test(text ?? "");
