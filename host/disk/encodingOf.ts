/**
 * Guesses the encoding of a text. Text that isn't valid UTF-8 is mostly Windows-1252, like Excel's CSV files. If it
 * also has valid characters beyond ASCII, it's damaged UTF-8.
 */
export function encodingOf(bytes: Uint8Array): "utf-8" | "windows-1252" {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\uFFFD") && !/[\x80-\uFFFC]/.test(text) ? "windows-1252" : "utf-8";
}
