import { createHash } from "node:crypto";

/** What a page of the window may load. Scripts come from the program only, never from what it shows. */
export function windowPolicy(port: number, contentOrigin: string, page: string): string {
  // The build writes into the page which content each script must have.
  const imports = /<script type="importmap">(.*?)<\/script>/s.exec(page)?.[1] ?? "";
  return [
    "default-src 'self'",
    `script-src 'self' 'sha256-${createHash("sha256").update(imports).digest("base64")}'`,
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: https: ${contentOrigin} http://*.localhost:${port}`,
    `media-src 'self' data: blob: ${contentOrigin}`,
    "font-src 'self' data:",
    `connect-src 'self' ws://127.0.0.1:${port}`,
    "worker-src 'self' blob:",
    "frame-src http: https:",
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; ");
}
