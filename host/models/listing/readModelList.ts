/*
 * Brings the differing model lists of many servers into one form. `readModelList` finds the array,
 * and `readModel` takes each value from whichever known field holds it, in the entry or in one of
 * its nested records. What is missing or unusable becomes undefined, and `withoutGaps` drops it at
 * the end, so an unknown fact is absent instead of false or zero.
 */
import { basename } from "node:path";
import { type DiscoveredModel, isRecord } from "../../../contract";

/** Reads the list of models that a server has sent. Returns undefined if the response contains no list. */
export function readModelList(listing: unknown): DiscoveredModel[] | undefined {
  const entries = Array.isArray(listing) ? listing : isRecord(listing) && (listing.data ?? listing.models);
  // An empty list gives an empty array, which callers can tell from undefined.
  return Array.isArray(entries) ? entries.filter(isRecord).flatMap(readModel) : undefined;
}

type Entry = Record<string, unknown>;

/**
 * Reads one model of the list. If the server doesn't say whether the model can do something, that stays undefined. If
 * it became `false` for pictures, for example, the user couldn't attach any.
 */
function readModel(entry: Entry): DiscoveredModel[] {
  const id = [entry.id, entry.name, entry.model].find((text) => typeof text === "string" && text !== "");
  // The empty array makes `flatMap` skip an entry that has no usable id.
  if (typeof id !== "string") return [];
  const places = [
    entry,
    entry.top_provider,
    entry.meta,
    entry.limits,
    entry.pricing,
    entry.architecture,
  ].filter(isRecord);
  // Searches place by place, so any of the fields in the entry itself wins over all fields in the
  // nested records.
  const find = (...fields: string[]): unknown =>
    places
      .flatMap((place) => fields.map((field) => place[field]))
      .find((value) => value !== undefined && value !== null);
  const count = (...fields: string[]) => positive(find(...fields));
  const price = (...fields: string[]) => {
    // A missing price becomes NaN, which fails the comparison below and so isn't taken for free.
    const perToken = Number(find(...fields) ?? Number.NaN);
    // Converts to a price per million tokens, rounded to six decimals: "0.000003" becomes 3.
    return perToken >= 0 ? Math.round(perToken * 1e12) / 1e6 : undefined;
  };
  const inputs = textList(find("input_modalities", "inputModalities"));
  const abilities = { ...switchedOn(entry.capabilities), ...switchedOn(entry.supported_parameters) };
  // A list of inputs decides alone, even against `vision`. Without one, the answer may stay
  // undefined.
  const image = inputs?.includes("image") ?? abilities.vision;
  // Only a list that lacks "generateContent" makes this false; a missing list counts as able to
  // write.
  const canWrite = textList(entry.supportedGenerationMethods)?.includes("generateContent") ?? true;

  return [
    withoutGaps({
      id,
      displayName:
        [entry.display_name, entry.displayName, entry.name].find(
          (text): text is string => typeof text === "string" && text !== "" && text !== id,
        ) ?? fileNameIn(id),
      max_tokens: count(
        "context_length",
        "max_model_len",
        "context_window",
        "max_context_length",
        "max_input_tokens",
        "inputTokenLimit",
        "n_ctx",
      ),
      max_completion_tokens: count("max_completion_tokens", "max_output_tokens", "outputTokenLimit"),
      input_cpm: price("prompt", "input_cost_per_token"),
      output_cpm: price("completion", "output_cost_per_token"),
      visionEnabled: image,
      outputModalities:
        textList(find("output_modalities", "outputModalities")) ?? (canWrite ? undefined : ["other"]),
      capabilities: withoutGaps({
        supportsImage: image,
        supportsPdf: inputs?.includes("file") || undefined,
        supportsVideo: inputs?.includes("video"),
        supportsAudio: inputs?.includes("audio"),
        supportsReasoning: abilities.reasoning ?? abilities.reasoning_effort ?? abilities.thinking,
        supportsToolUse: abilities.tools ?? abilities.function_calling,
      }),
    }),
  ];
}

/** Local servers often use the path of a model's file as its id. The model is then shown with the name of that file. */
const fileNameIn = (id: string): string | undefined =>
  /^([\\/]|[A-Z]:)|\.gguf$/i.test(id)
    ? basename(id.replaceAll("\\", "/")).replace(/\.gguf$/i, "")
    : undefined;

const positive = (value: unknown): number | undefined =>
  Number(value) > 0 ? Math.floor(Number(value)) : undefined;

/**
 * One element that isn't a string makes the whole list undefined, while an empty list is kept.
 */
const textList = (value: unknown): string[] | undefined =>
  Array.isArray(value) && value.every((text) => typeof text === "string") ? value : undefined;

/**
 * Accepts names or flags: ["tools"] becomes { tools: true }, and of a record only the boolean
 * values stay. Names that aren't listed are left out, not set to false.
 */
function switchedOn(value: unknown): Record<string, boolean | undefined> {
  const names = textList(value);
  if (names) return Object.fromEntries(names.map((name) => [name, true]));
  if (!isRecord(value)) return {};
  return Object.fromEntries(Object.entries(value).filter(([, on]) => typeof on === "boolean")) as Record<
    string,
    boolean
  >;
}

function withoutGaps<Fields extends object>(fields: Fields): Fields {
  // Keeps false, 0 and null. An empty record goes too, so `capabilities` vanishes if nothing is
  // known.
  const filled = Object.entries(fields).filter(
    ([, value]) => value !== undefined && !(isRecord(value) && !Object.keys(value).length),
  );
  return Object.fromEntries(filled) as Fields;
}
