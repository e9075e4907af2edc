/** Stored diagrams only save time, since they can be drawn again. */
const DRAWINGS = "app:mermaid_svg_";

/** Stores a text. If the storage is full, the stored diagrams are removed to make room. */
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
