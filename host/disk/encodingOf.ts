/**
 * Text that can't be UTF-8 is mostly written as Windows does in western Europe: Excel saves its CSV files so. If some
 * letters beyond ASCII can be read as UTF-8, it's damaged UTF-8.
 */
export function encodingOf(bytes: Uint8Array): "utf-8" | "windows-1252" {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\uFFFD") && !/[\x80-\uFFFC]/.test(text) ? "windows-1252" : "utf-8";
}
