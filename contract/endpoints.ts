/** How a provider's address is read, the same wherever a request to it is made. */

export function normalizeEndpointUrl(text: string): string {
  const trimmed = text.trim();
  if (!trimmed) return trimmed;
  return (/^https?:\/\//i.test(trimmed) ? trimmed : `http://${trimmed}`).replace(/\/+$/, "");
}

const API_PATH = /\/(?:model\/info|models|chat\/completions|completions|messages|responses|embeddings)$/i;

/** The base addresses that an endpoint can stand for, the likeliest first: users leave "/v1" out or name a whole path. */
export function modelInfoUrlCandidates(endpoint: string): string[] {
  const base = normalizeEndpointUrl(endpoint)
    .replace(/[?#].*$/s, "")
    .replace(/\/+$/, "")
    .replace(API_PATH, "");
  if (!base || /^v\d+$/i.test(lastSegment(base))) return [base];
  return [`${base}/v1`, base, `${base}/v2`, `${base}/v3`, `${base}/v4`];
}

function lastSegment(address: string): string {
  const path = URL.canParse(address) ? new URL(address).pathname : address;
  return path.split("/").filter(Boolean).at(-1) ?? "";
}
