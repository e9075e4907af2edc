/**
 * Guesses the encoding of a text. If a text isn't valid UTF-8, it usually is Windows-1252, as in Excel's CSV files. But
 * if some of its letters beyond ASCII are valid UTF-8, it's a damaged UTF-8 text.
 */
export function encodingOf(bytes: Uint8Array): "utf-8" | "windows-1252" {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\uFFFD") && !/[\x80-\uFFFC]/.test(text) ? "windows-1252" : "utf-8";
}
