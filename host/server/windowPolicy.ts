import { createHash } from "node:crypto";

/**
 * Returns the Content-Security-Policy for the page that Vantre's windows show. It allows only the program's own
 * scripts.
 */
export function windowPolicy(port: number, contentOrigin: string, page: string): string {
  // The hashes of the scripts that are part of the page itself. One of these scripts is the import map, which contains
  // the hashes of all script files.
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
    // Frames may only show apps. Otherwise an app could open another website in its frame and send data to it.
    `frame-src http://*.localhost:${port}`,
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; ");
}
