/**
 * Text that can't be UTF-8 is mostly written as Windows does in western Europe: Excel saves its CSV files so. One with
 * other letters that are right is UTF-8 and damaged.
 */
export function encodingOf(bytes: Uint8Array): "utf-8" | "windows-1252" {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\uFFFD") && !/[\x80-\uFFFC]/.test(text) ? "windows-1252" : "utf-8";
}
