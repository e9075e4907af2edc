/** What the window's page may load. Scripts come from the program only, never from what it shows. */
export function windowPolicy(port: number, contentOrigin: string): string {
  return [
    "default-src 'self'",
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
