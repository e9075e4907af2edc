import { createHash } from "node:crypto";

/** What a page of the window may load. Scripts come from the program only, never from what it shows. */
export function windowPolicy(port: number, contentOrigin: string, page: string): string {
  // The scripts that stand in the page itself. One of them is the import map, with the hashes of all other scripts.
  const own = [...page.matchAll(/<script(?: type="importmap")?>(.*?)<\/script>/gs)].map(
    ([, script]) => ` 'sha256-${createHash("sha256").update(script).digest("base64")}'`,
  );
  return [
    "default-src 'self'",
    `script-src 'self'${own.join("")}`,
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: https: ${contentOrigin} http://*.localhost:${port}`,
    `media-src 'self' data: blob: ${contentOrigin}`,
    "font-src 'self' data:",
    `connect-src 'self' ws://127.0.0.1:${port}`,
    "worker-src 'self' blob:",
    // Frames may only show apps, which have origins of their own. A page in a frame could take data along to any
    // other place.
    `frame-src http://*.localhost:${port}`,
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; ");
}
