/*
 * Finds file and folder paths in plain text. A broad pattern first collects candidates between
 * spaces, quotes and brackets, then each is trimmed and tested, so a word without any sign of a
 * path is dropped. The offsets refer to the text as given, which lets a caller cut it around the
 * finds.
 */
import { slashBaseName } from "./fileMentionContext";

export interface DetectedPath {
  path: string;
  name: string;
  isDirectory: boolean;
  start: number;
  end: number;
}

const SOURCE_FILE_EXTENSIONS = new Set(
  `ts tsx js jsx mjs cjs json yaml yml toml xml env md mdx txt rst css scss sass less styl html htm vue svelte
  astro ejs hbs pug py rb php java kt scala go rs c cpp cc h hpp cs swift m mm sh bash zsh fish ps1 bat cmd sql
  graphql gql prisma proto thrift avsc gitignore dockerignore editorconfig prettierrc eslintrc lock`.split(
    /\s+/,
  ),
);
const DOT_FILES = new Set([".npmrc", ".nvmrc"]);

/**
 * What follows the last dot decides, in lower case, so `.gitignore` matches the entry `gitignore`.
 * `.npmrc` has no such entry and is found by its whole name.
 */
const isKnownSourceFileName = (path: string): boolean =>
  (path.includes(".") && SOURCE_FILE_EXTENSIONS.has(path.slice(path.lastIndexOf(".") + 1).toLowerCase())) ||
  DOT_FILES.has(slashBaseName(path));

const CANDIDATE = /(?<=^|[\s"'({[<,;])(?:\.{1,2}\/|~\/)?[\w\-./]+(?=$|[\s"')\]}>,.;:!?])/g;
const VERSION_OR_ADDRESS = /^\d+\.\d+(?:\.\d+){0,2}$/;

export function findPathsInText(text: unknown): DetectedPath[] {
  if (typeof text !== "string" || !text.trim()) return [];
  return [...text.matchAll(CANDIDATE)].flatMap(({ 0: found, index: start }) => {
    // The candidate pattern takes in dots, so it also swallows a sentence's full stop. As `end` is
    // counted from the trimmed path, that stop remains part of the text.
    const path = found.replace(/[.,;:!?]+$/, "");
    if (!isPath(path) || followsAddress(text, start)) return [];
    const isDirectory = path.endsWith("/");
    return { path, name: slashBaseName(path), isDirectory, start, end: start + path.length };
  });
}

function isPath(path: string): boolean {
  // Has to come first, since `/` and `../` would otherwise pass as folders by their final slash.
  if (/^[./]*$/.test(path) || VERSION_OR_ADDRESS.test(path)) return false;
  return path.endsWith("/") || isKnownSourceFileName(path) || /^(?:~|\.{1,2})\//.test(path);
}

/** Whether the path is the rest of a web address that was cut at a comma or bracket. */
function followsAddress(text: string, start: number): boolean {
  // Takes the ten characters before the bracket or comma that precedes the path: for a start of
  // 12, those from 1 to 10. Without the limit at 0, a negative index would count from the end of
  // the text.
  const before = text.slice(Math.max(0, start - 11), Math.max(0, start - 1));
  return before.includes("://") || before.endsWith("/");
}
