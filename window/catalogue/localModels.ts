import type { InstalledLocalModel, LocalEngineState, ModelPreset } from "../../contract";

/** Models whose files the local engine has installed: "…/local-models/<model>/<file>". */

type Served = Partial<Pick<ModelPreset, "model" | "provider" | "displayName">>;

const INSTALLED_FILE = /[\\/]local-models[\\/]([^\\/]+)[\\/][^\\/]+$/;

/** The model's folder, which is its id at the engine, or null for any other model. */
export const localModelDirName = (preset: Served | null | undefined): string | null =>
  INSTALLED_FILE.exec(preset?.model ?? "")?.[1] ?? null;

export const isInstalledLocalModel = (preset: Served | null | undefined): boolean =>
  localModelDirName(preset) !== null;

/** The model's name without its provider's in front, or without folder and ending. */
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

/** An engine that is ready still counts as starting until its model is registered with the provider. */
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

/** Always the same id for the same model of the same provider: a 64-bit FNV-1a hash of the two. */
export function localModelId(providerId: string, modelName: string): string {
  const text = `${providerId}\0${modelName}`;
  let hash = 0xcbf29ce484222325n;
  for (let index = 0; index < text.length; index++)
    hash = BigInt.asUintN(64, (hash ^ BigInt(text.charCodeAt(index))) * 1099511628211n);
  return `local-${hash.toString(16).padStart(16, "0")}`;
}

/** A saved choice holds only the id; the server alone knows the name behind it. */
export const isLocalModelId = (text: string | undefined): boolean => /^local-[\da-f]{16}$/.test(text ?? "");
