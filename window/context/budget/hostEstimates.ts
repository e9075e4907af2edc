import { estimateTokensLocally } from "./textEstimates";

const MOST_ENTRIES = 1000;
const HASHED_CHARS = 1000;

/** Token counts from the host, the longest unused first. */
const counts = new Map<string, number>();

/** The key of a text in `counts`. Only the beginning is hashed, so that long texts cost no more time. */
function keyOf(text: string, family: string): string {
  let hash = 0;
  for (let index = 0; index < Math.min(text.length, HASHED_CHARS); index++)
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  return `${family}:${hash}_${text.length}`;
}

function remember(key: string, count: number): void {
  counts.delete(key);
  if (counts.size >= MOST_ENTRIES) counts.delete(counts.keys().next().value as string);
  counts.set(key, count);
}

/** The host's token count of a text, or an estimate if the host can't be reached. */
export async function estimateTokensForTextCached(
  text: string | null | undefined,
  family = "anthropic",
): Promise<number> {
  if (!text) return 0;
  const key = keyOf(text, family);
  const known = counts.get(key);
  if (known !== undefined) {
    remember(key, known);
    return known;
  }
  try {
    const count = await window.hostAPI.estimateTokensForText(text);
    remember(key, count);
    return count;
  } catch {
    return estimateTokensLocally(text);
  }
}
