// biome-ignore lint/suspicious/noControlCharactersInRegex: Windows allows none of these in names
const INVALID_FILE_NAME_CHARS = /[<>:"/\\|?*\u0000-\u001f]/g;
const RESERVED_FILE_NAMES = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

/** Turns a project's name into the name of its folder; null if nothing usable is left. */
export function sanitizeProjectFolderName(name: string): string | null {
  const words = name.replace(INVALID_FILE_NAME_CHARS, " ").split(/\s+/);
  const cleaned = words
    .filter((word) => /[^.]/.test(word))
    .join(" ")
    .replace(/^\.+|[. ]+$/g, "");
  return !cleaned || RESERVED_FILE_NAMES.test(cleaned) ? null : [...cleaned].slice(0, 80).join("");
}
