/**
 * Guesses the encoding of a text. A text that isn't valid UTF-8 is mostly Windows-1252, like Excel's CSV files. But if
 * it also has valid UTF-8 characters beyond ASCII, it's damaged UTF-8.
 */
export function encodingOf(bytes: Uint8Array): "utf-8" | "windows-1252" {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\uFFFD") && !/[\x80-\uFFFC]/.test(text) ? "windows-1252" : "utf-8";
}
