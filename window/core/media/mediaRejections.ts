import type { ModelPreset } from "../../../contract";
import { getMediaCapabilities, type MediaKind, withUnsupportedMedia } from "./mediaCapabilities";

/** The kinds that models refused while this window was open, by `mediaRejectionKey`. */
export type MediaRejections = Record<string, MediaKind[]>;

export const mediaRejectionKey = (providerId?: string | null, modelId?: string | null): string =>
  `${providerId ?? ""}::${modelId ?? ""}`;

export const getMediaRejections = (
  rejections: MediaRejections,
  providerId?: string | null,
  modelId?: string | null,
): MediaKind[] | undefined => rejections[mediaRejectionKey(providerId, modelId)];

/** The preset with the kinds turned off that this model refused before. */
export function applyMediaRejections<Preset extends ModelPreset>(
  preset: Preset,
  rejections: MediaRejections,
): Preset {
  const rejected = getMediaRejections(rejections, preset.provider_id, preset.model_id);
  if (!rejected) return preset;
  const support = getMediaCapabilities(preset, rejected);
  return withUnsupportedMedia(
    preset,
    rejected.filter((kind) => support[kind] === "unsupported"),
  );
}
