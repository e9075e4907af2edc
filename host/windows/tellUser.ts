import type { Windows } from "./windows";

/** Shows a note in a window: at once, or in the first one that opens. */
export function createTellUser(windows: Windows): (text: string) => void {
  const waiting: string[] = [];
  const show = () => {
    const [page] = windows.list();
    if (page) for (const text of waiting.splice(0)) windows.send(page, "host:notice", { text });
  };
  windows.onPageReady(show);
  return (text) => {
    waiting.push(text);
    show();
  };
}
