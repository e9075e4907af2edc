/** Copies a text. Programs that take formatted text, such as Word, get the HTML instead if there is any. */
export function copyText(text: string, html = ""): Promise<void> {
  // Some browsers can only write plain text.
  if (!html || !("ClipboardItem" in window))
    return (window.hostAPI?.clipboard ?? navigator.clipboard).writeText(text);
  const form = (type: string, content: string) => ({ [type]: new Blob([content], { type }) });
  const item = new ClipboardItem({ ...form("text/plain", text), ...form("text/html", html) });
  return navigator.clipboard.write([item]);
}
