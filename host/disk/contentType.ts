import { extname } from "node:path";

const TYPES: Record<string, string> = {
  "text/html; charset=utf-8": "html htm",
  "text/css; charset=utf-8": "css",
  "text/javascript; charset=utf-8": "js mjs",
  "application/json": "json map",
  "application/wasm": "wasm",
  "application/pdf": "pdf",
  "image/png": "png",
  "image/jpeg": "jpg jpeg",
  "image/gif": "gif",
  "image/webp": "webp",
  "image/svg+xml": "svg",
  "image/bmp": "bmp",
  "image/x-icon": "ico",
  "image/avif": "avif",
  "video/mp4": "mp4 m4v",
  "video/webm": "webm",
  "video/quicktime": "mov",
  "video/x-msvideo": "avi",
  "video/x-matroska": "mkv",
  "audio/mpeg": "mp3",
  "audio/wav": "wav",
  "audio/ogg": "ogg",
  "audio/flac": "flac",
  "audio/mp4": "m4a",
  "audio/aac": "aac",
  "font/woff2": "woff2",
  "font/woff": "woff",
  "font/ttf": "ttf",
};

const BY_EXTENSION = new Map(
  Object.entries(TYPES).flatMap(([type, extensions]) => extensions.split(" ").map((ext) => [ext, type])),
);

export const contentType = (path: string): string =>
  BY_EXTENSION.get(extname(path).slice(1).toLowerCase()) ?? "text/plain; charset=utf-8";
