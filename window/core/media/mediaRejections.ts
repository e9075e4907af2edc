import type { ModelPreset } from "../../../contract";
import { getMediaCapabilities, type MediaKind, withUnsupportedMedia } from "./mediaCapabilities";

/** The kinds of media that models have refused since this window was opened, by `mediaRejectionKey`. */
export type MediaRejections = Record<string, MediaKind[]>;

export const mediaRejectionKey = (providerId?: string | null, modelId?: string | null): string =>
  `${providerId ?? ""}::${modelId ?? ""}`;

export const getMediaRejections = (
  rejections: MediaRejections,
  providerId?: string | null,
  modelId?: string | null,
): MediaKind[] | undefined => rejections[mediaRejectionKey(providerId, modelId)];

/** The preset, with the kinds of media that this model has refused marked as unsupported. */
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
