/** Object URLs of attached media that this window holds in memory, least recently used first. */
const urls = new Map<string, string>();

/** How many files are kept in memory for their previews. */
const MOST_URLS = 8;

/** Returns the new URL, and releases an older one of the same media. */
export function cacheMediaObjectUrl(mediaRef: string, blob: Blob): string {
  releaseMediaObjectUrl(mediaRef);
  const url = URL.createObjectURL(blob);
  urls.set(mediaRef, url);
  for (const oldest of urls.keys()) {
    if (urls.size <= MOST_URLS) break;
    releaseMediaObjectUrl(oldest);
  }
  return url;
}

export function lookupMediaObjectUrl(mediaRef: string): string | undefined {
  const url = urls.get(mediaRef);
  if (url === undefined) return undefined;
  urls.delete(mediaRef);
  urls.set(mediaRef, url);
  return url;
}

export function releaseMediaObjectUrl(mediaRef: string): void {
  const url = urls.get(mediaRef);
  if (url === undefined) return;
  URL.revokeObjectURL(url);
  urls.delete(mediaRef);
}

export function releaseAllMediaObjectUrls(): void {
  for (const mediaRef of [...urls.keys()]) releaseMediaObjectUrl(mediaRef);
}
