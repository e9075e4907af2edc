/*
 * Makes the bodies for a provider's GET requests. The host decides which models there are, unless
 * the caller brings its own list; then the path and the headers decide in which vendor's shape
 * they are listed.
 */
import { PREDEFINED_PROVIDERS } from "../../../window/catalogue/predefined";
import type { Json } from "./wire/form";

export interface ListedModel {
  id: string;
  /** the context window */
  context?: number;
  /** the longest answer */
  output?: number;
  /** more fields of the listing, as the server gives them */
  more?: Record<string, unknown>;
}

const DEFAULT_MODELS: ListedModel[] = [
  { id: "practice-large", context: 200_000, output: 32_000 },
  { id: "practice-small", context: 32_768, output: 4_096 },
];

export function modelsAt(host: string): ListedModel[] {
  // The whole host has to match, with any port that isn't the scheme's default. The flags come
  // first, so the endpoints of local providers aren't parsed.
  const vendor = PREDEFINED_PROVIDERS.find(
    ({ apiEndpoint, isLocal, isVantreProvider }) =>
      !isLocal && !isVantreProvider && new URL(apiEndpoint).host === host,
  );
  // These entries have names only. Their limits stay undefined, and JSON.stringify leaves such
  // fields out.
  return vendor?.models.map(({ name }) => ({ id: name })) ?? DEFAULT_MODELS;
}

/** What a GET answers: the lists of models of each vendor, and the check of a key. */
export function listing(path: string, headers: Record<string, string>, models: ListedModel[]): Json {
  if (path.endsWith("/api/v1/key")) return { data: { label: "practice", usage: 0, limit: null } };
  if (path === "/model/info") return { data: [] };
  // The caller turns undefined into a 404.
  if (!path.endsWith("/models")) return undefined;
  if (path.includes("/v1beta/"))
    return {
      models: models.map(({ id, context, output, more }) => ({
        name: `models/${id}`,
        displayName: id,
        inputTokenLimit: context,
        outputTokenLimit: output,
        ...more,
      })),
    };
  // This path ends like the general one below, so only the header tells them apart.
  if (headers["anthropic-version"])
    return {
      data: models.map(({ id, more }) => ({ type: "model", id, display_name: id, ...more })),
      has_more: false,
    };
  return {
    object: "list",
    data: models.map(({ id, context, output, more }) => ({
      id,
      object: "model",
      owned_by: "practice",
      context_length: context,
      max_output_tokens: output,
      ...more,
    })),
  };
}
