/** The highlighter's languages with their file extensions, which are case-sensitive. */
const EXTENSIONS: Record<string, string> = {
  javascript: ".js .mjs",
  coffeescript: ".cjsx .coffee",
  jsx: ".jsx",
  typescript: ".ts",
  tsx: ".tsx",
  python: ".py",
  ruby: ".rb",
  java: ".java",
  c: ".c",
  cpp: ".cpp .cc .h .hpp",
  csharp: ".cs",
  objectivec: ".m .mm",
  go: ".go",
  rust: ".rs",
  php: ".php",
  swift: ".swift",
  kotlin: ".kt .kts",
  perl: ".pl .pm",
  dart: ".dart",
  lua: ".lua",
  vbnet: ".vb",
  nasm: ".asm .s .S",
  julia: ".jl",
  elixir: ".ex .exs",
  clojure: ".clj .cljs .cljc .edn",
  groovy: ".groovy .gvy .gy .gsh .gradle",
  html: ".html",
  css: ".css",
  scss: ".scss",
  aspnet: ".aspx",
  less: ".less",
  bash: ".sh .zsh",
  batch: ".bat .cmd",
  powershell: ".ps1",
  sql: ".sql",
  r: ".r .R",
  ini: ".ini .env .log",
  docker: ".dockerfile",
  makefile: ".makefile .mk",
  json: ".json",
  yaml: ".yaml .yml",
  toml: ".toml",
  markdown: ".md .txt",
  rest: ".rst",
  csv: ".csv",
  pascal: ".pas .pp",
  scala: ".scala",
  haskell: ".hs .lhs",
  diff: ".diff .patch",
};

const languages = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(" ").map((extension) => [extension, language] as const),
  ),
);

/** `extension` includes its dot. */
export const languageOfExtension = (extension: string): string => languages.get(extension) ?? "markdown";

/** The first extension of a language, with its dot. */
export const extensionOfLanguage = (language: string): string | undefined =>
  Object.hasOwn(EXTENSIONS, language) ? EXTENSIONS[language].split(" ")[0] : undefined;

/** The extension that determines the file's language. A name without a dot, such as "Dockerfile", counts as one. */
export const diffBlockExtension = (path: string): string =>
  `.${path.replace(/^.*[./\\]/s, "").toLowerCase()}`;
