/*
 * Holds the tables of file types that can be attached, and the lookups derived from them. Each
 * table is written as rows of extensions with one MIME type and flattened into single entries,
 * from which the lists of extensions and types are computed. A new row therefore reaches the
 * derived lists by itself. The lookups ignore the case of the type they are given, which requires
 * the tables to be in lower case.
 */
import type { DocumentKind, ModelCapabilities } from "../../contract";

interface AttachmentType {
  extension: string;
  mime: string;
}
/**
 * The row `["yaml yml", "application/yaml"]` becomes two entries with the same type. Extensions
 * are separated by exactly one space, since a second one would add an empty extension.
 */
const types = (...rows: [extensions: string, mime: string][]): readonly AttachmentType[] =>
  rows.flatMap(([extensions, mime]) => extensions.split(" ").map((extension) => ({ extension, mime })));

/** Files that are sent to the model as text. */
export const TEXT_ATTACHMENT_TYPES = types(
  ["md markdown", "text/markdown"],
  ["txt log", "text/plain"],
  ["json", "application/json"],
  ["yaml yml", "application/yaml"],
  ["toml", "application/toml"],
  ["xml svg", "application/xml"],
  ["csv", "text/csv"],
  ["tsv", "text/tab-separated-values"],
  ["ini", "text/plain"],
  ["diff patch", "text/x-diff"],
  ["gitignore dockerignore", "text/plain"],
  ["sh bash zsh", "text/x-shellscript"],
  ["sql", "application/sql"],
  ["html", "text/html"],
  ["css", "text/css"],
  ["scss", "text/x-scss"],
  ["js mjs cjs", "text/javascript"],
  ["jsx", "text/jsx"],
  ["ts", "text/x-typescript"],
  ["tsx", "text/x-tsx"],
  ["py", "text/x-python"],
  ["go", "text/x-go"],
  ["rs", "text/rust"],
  ["java", "text/x-java"],
  ["c h", "text/x-c"],
  ["cpp hpp", "text/x-c++"],
  ["rb", "text/x-ruby"],
  ["php", "application/x-httpd-php"],
  ["swift", "text/x-swift"],
  ["kt", "text/x-kotlin"],
);

/** Documents whose text is extracted before they are sent. */
export const DOCUMENT_ATTACHMENT_TYPES = types(
  ["pdf", "application/pdf"],
  ["docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"],
  ["doc", "application/msword"],
  ["pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"],
  ["ppt", "application/vnd.ms-powerpoint"],
  ["xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"],
  ["xls", "application/vnd.ms-excel"],
);

export const MAX_IMAGES_PER_MESSAGE = 20;

const VIDEO_ATTACHMENT_TYPES: readonly string[] = ["video/mp4", "video/webm"];

const extensionsOf = (list: readonly AttachmentType[]) => list.map(({ extension }) => extension);
/**
 * Several rows share a type: "text/plain" stands in three of them but is listed once.
 */
const mimesOf = (list: readonly AttachmentType[]) => [...new Set(list.map(({ mime }) => mime))];
export const TEXT_ATTACHMENT_EXTENSIONS: readonly string[] = extensionsOf(TEXT_ATTACHMENT_TYPES);
export const TEXT_ATTACHMENT_MIMES: readonly string[] = mimesOf(TEXT_ATTACHMENT_TYPES);
export const DOCUMENT_ATTACHMENT_EXTENSIONS: readonly string[] = extensionsOf(DOCUMENT_ATTACHMENT_TYPES);

/**
 * The cast isn't checked by the compiler, so each extension in the document table must be a
 * `DocumentKind`. A missing or unknown type gives null.
 */
export const documentExtForMime = (mime: string | null | undefined): DocumentKind | null =>
  (DOCUMENT_ATTACHMENT_TYPES.find((type) => type.mime === mime?.toLowerCase())?.extension as DocumentKind) ??
  null;

export const isVideoMime = (mime: string | null | undefined): boolean =>
  VIDEO_ATTACHMENT_TYPES.includes(mime?.toLowerCase() ?? "");

export type MediaCapabilities = Pick<
  ModelCapabilities,
  "supportsImage" | "supportsVideo" | "supportsPdf" | "supportsAudio"
>;

export function toMediaCapabilities(
  capabilities: ModelCapabilities | null | undefined,
): MediaCapabilities | undefined {
  if (!capabilities) return undefined;
  // Copies only the fields that are set: an explicit `false` is kept, while an undefined field
  // gets no key at all. Other capabilities, such as `supportsToolUse`, are dropped.
  const fields = ["supportsImage", "supportsVideo", "supportsPdf", "supportsAudio"] as const;
  return Object.fromEntries(
    fields.filter((field) => capabilities[field] !== undefined).map((field) => [field, capabilities[field]]),
  );
}
