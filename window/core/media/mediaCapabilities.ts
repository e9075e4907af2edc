import type { ModelCapabilities, ModelPreset } from "../../../contract";

const MEDIA_KINDS = ["image", "video", "pdf", "audio"] as const;
export type MediaKind = (typeof MEDIA_KINDS)[number];
export type MediaSupport = "supported" | "unsupported" | "unknown";

/** The fields of a model or preset that say what it accepts. */
export interface MediaModel {
  visionEnabled?: boolean;
  capabilities?: ModelCapabilities;
}

const CAPABILITY_OF = {
  image: "supportsImage",
  video: "supportsVideo",
  pdf: "supportsPdf",
  audio: "supportsAudio",
} as const satisfies Record<MediaKind, keyof ModelCapabilities>;

function supportOf(kind: MediaKind, model: MediaModel | null | undefined): MediaSupport {
  const declared = [
    model?.capabilities?.[CAPABILITY_OF[kind]],
    kind === "image" ? model?.visionEnabled : undefined,
  ];
  if (declared.includes(false)) return "unsupported";
  return declared.includes(true) ? "supported" : "unknown";
}

/** What the model accepts. An earlier refusal only counts if the model's own data says nothing. */
export function getMediaCapabilities(
  model: MediaModel | null | undefined,
  rejectedKinds: readonly MediaKind[] = [],
): Record<MediaKind, MediaSupport> {
  const support = (kind: MediaKind): MediaSupport => {
    const declared = supportOf(kind, model);
    return declared === "unknown" && rejectedKinds.includes(kind) ? "unsupported" : declared;
  };
  return { image: support("image"), video: support("video"), pdf: support("pdf"), audio: support("audio") };
}

/** A model without PDF input can still read documents with its tools. */
export const getPdfSupport = (model: MediaModel | null | undefined): MediaSupport =>
  // The host offers tools to every model, unless the model is known not to support them.
  model && model.capabilities?.supportsToolUse !== false ? "supported" : supportOf("pdf", model);

/** Pictures and videos can be attached unless the model refuses them; documents and sound only if it supports them. */
export function canAttachMediaKind(kind: MediaKind, model: MediaModel | null | undefined): boolean {
  const support = supportOf(kind, model);
  return kind === "image" || kind === "video" ? support !== "unsupported" : support === "supported";
}

/** The preset with these kinds of media marked as unsupported. */
export function withUnsupportedMedia<Preset extends MediaModel>(
  preset: Preset,
  kinds: readonly MediaKind[],
): Preset {
  if (kinds.length === 0) return preset;
  const capabilities = { ...preset.capabilities };
  for (const kind of kinds) capabilities[CAPABILITY_OF[kind]] = false;
  return { ...preset, capabilities, ...(kinds.includes("image") ? { visionEnabled: false } : {}) };
}

/** Presets are stored and passed on without the API key. */
export function stripApiKey<Preset extends Pick<ModelPreset, "apiKey">>(preset: Preset): Preset {
  if (preset.apiKey === undefined || preset.apiKey === null) return preset;
  const { apiKey: _, ...rest } = preset;
  return rest as Preset;
}
