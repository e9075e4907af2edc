/** Drawings are kept to save time only: they can be made again. */
const DRAWINGS = "app:mermaid_svg_";

/** Stores a text. When storage is full, drawings make room for it. */
export function writeLocalStorage(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch (error) {
    const drawings = Object.keys(localStorage).filter((name) => name.startsWith(DRAWINGS));
    if (drawings.length === 0) throw error;
    for (const name of drawings) localStorage.removeItem(name);
    localStorage.setItem(key, text);
  }
}
