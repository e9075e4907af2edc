import { pathBaseName } from "../paths/relativePaths";

/** What can be told from a file's extension. */

const setOf = (extensions: string): ReadonlySet<string> => new Set(extensions.split(" "));

/** Files that a click usually opens in another program, because most of them aren't text. */
const BINARY_OR_MEDIA = setOf(
  "png jpg jpeg gif bmp ico tiff webp heic heif pdf doc docx xls xlsx ppt pptx odt csv pages numbers keynote " +
    "mp3 wav ogg flac m4a aac mp4 mov avi mkv webm wmv zip rar 7z tar gz psd ai xd fig sketch stl obj fbx blend " +
    "dwg exe dmg app iso ods odp rtf epub ics vcf",
);
const WRITTEN_AS_TEXT = setOf("html htm xhtml svg csv rtf ics vcf");
export const HTML_EXTENSIONS = setOf("html htm xhtml mhtml svg");
export const BROWSER_VIEWABLE_EXTENSIONS = setOf(
  "pdf png jpg jpeg gif webp svg bmp ico avif mp4 webm mov avi mkv m4v mp3 wav ogg flac m4a aac",
);
const INLINE_MEDIA = setOf("png jpg jpeg gif webp mp4 webm pdf");
const MARKDOWN = setOf("md mdx markdown");

const LANGUAGE_EXTENSIONS = {
  javascript: "js jsx",
  typescript: "ts tsx",
  python: "py",
  html: "html",
  css: "css",
  scss: "scss",
  less: "less",
  json: "json",
  markdown: "md mdx",
  plaintext: "txt",
  shell: "sh bash",
  c: "c",
  cpp: "cpp h hpp",
  java: "java",
  go: "go",
  rust: "rs",
  php: "php",
  ruby: "rb",
  sql: "sql",
  xml: "xml",
  yaml: "yaml yml",
};

/** The editor's language for each extension. Other extensions are plain text. */
export const EDITOR_LANGUAGE_BY_EXTENSION: Readonly<Record<string, string | undefined>> = Object.fromEntries(
  Object.entries(LANGUAGE_EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(" ").map((extension) => [extension, language]),
  ),
);

/** The extension in lower case; empty if the name has no dot. */
export function fileExtensionOf(path: string): string {
  const name = pathBaseName(path);
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot + 1).toLowerCase();
}

/** Returns null if the only dot is the first character, or the name ends with a dot. */
export function extensionOrNull(path: string): string | null {
  return pathBaseName(path).lastIndexOf(".") > 0 ? fileExtensionOf(path) || null : null;
}

export const isBinaryOrMediaFile = (path: string): boolean => BINARY_OR_MEDIA.has(fileExtensionOf(path));
/** Whether the editor can show the file as text, even if a click opens it in another view, as with HTML or CSV. */
export const isWrittenAsText = (path: string): boolean =>
  WRITTEN_AS_TEXT.has(fileExtensionOf(path)) || !isBinaryOrMediaFile(path);
export const isMarkdownFile = (path: string): boolean => MARKDOWN.has(fileExtensionOf(path));
/** Files that the editor panel shows as images, videos or pages. */
export const isInlineMediaFile = (path: string): boolean => INLINE_MEDIA.has(extensionOrNull(path) ?? "");

export function mediaKindOf(path: string): "video" | "pdf" | "image" {
  const extension = extensionOrNull(path);
  if (extension === "pdf") return "pdf";
  return extension === "mp4" || extension === "webm" ? "video" : "image";
}
