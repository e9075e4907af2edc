/*
 * Finds the `.editorconfig` settings for a file and applies them to its editor model. The search
 * goes from the file's folder up to the project's and stops at a config marked as root. Each
 * config is parsed on its own, then merged so that the nearer one wins. What no config sets stays
 * as the model has it.
 */
import type { editor } from "monaco-editor";
import { isPathInside, pathBaseName, pathSep, readFileContent, toSlashRelativePath } from "../../files";

type Settings = Record<string, string>;

/** Reads the settings for a file from an `.editorconfig`. The file's path is relative to the config's folder. */
export async function readEditorConfig(
  config: string,
  file: string,
): Promise<{ isRoot: boolean; settings: Settings }> {
  const { default: picomatch } = await import("picomatch/posix");
  const settings: Settings = {};
  let isRoot = false;
  let section: string | undefined;
  for (const line of config.split(/\r?\n/)) {
    // The heading keeps its letter case because it is matched against file names. Keys and values
    // are lower-cased below.
    const heading = line.match(/^\s*\[(.+)\]\s*$/)?.[1];
    const [, key, value] =
      line.match(/^\s*([\w-]+)\s*[=:]\s*(.*?)\s*$/)?.map((part) => part.toLowerCase()) ?? [];
    // Before the first heading, only `root` counts. A pattern with a slash is matched against the
    // whole relative path, others against the name alone, so `*.js` fits `src/deep/a.js`. Later
    // sections overwrite earlier ones.
    if (heading) section = heading;
    else if (!key) continue;
    else if (section === undefined) isRoot ||= key === "root" && value === "true";
    else if (
      picomatch(section.replace(/^\//, ""), { dot: true })(section.includes("/") ? file : pathBaseName(file))
    )
      settings[key] = value;
  }
  return { isRoot, settings };
}

/** Indents new lines as the project's `.editorconfig` files say, or else like the other lines of the text. */
export async function indentAsConfigured(
  model: editor.ITextModel,
  { path, projectPath }: { path: string; projectPath: string },
): Promise<void> {
  if (!isPathInside(path, projectPath, pathSep)) return;
  const parts = toSlashRelativePath(projectPath, path).split("/");
  let found: Settings = {};
  // For `src/deep/a.js`, depth goes 2, 1, 0: the configs in `src/deep`, `src` and the project's
  // folder. At depth 1 the file is `deep/a.js`.
  for (let depth = parts.length - 1; depth >= 0; depth--) {
    const config = [projectPath, ...parts.slice(0, depth), ".editorconfig"].join("/");
    const text = await readFileContent(config).catch(() => null);
    if (!text) continue;
    const { isRoot, settings } = await readEditorConfig(text, parts.slice(depth).join("/"));
    found = { ...settings, ...found };
    if (isRoot) break;
  }
  const { indent_style: style, indent_size: size, tab_width: width } = found;
  // If neither setting is a number, this is NaN, which fails the check for `> 0` below.
  const columns = Number(size === "tab" ? width : (size ?? width));
  // The model may have been closed during the reads above.
  if (model.isDisposed()) return;
  if (style) model.updateOptions({ insertSpaces: style !== "tab" });
  // A size of 2 with a tab width of 8 gives `tabSize` 8 and `indentSize` 2.
  if (columns > 0) model.updateOptions({ tabSize: Number(width) || columns, indentSize: columns });
}
