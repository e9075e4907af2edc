import type { Page, Windows } from "./windows";

/**
 * The returned function calls `use` with an open window of Vantre. If no window is open, it does so when the first one
 * opens.
 */
export function createWhenWindow(windows: Windows): (use: (page: Page) => void) => void {
  const waiting: ((page: Page) => void)[] = [];
  const serve = () => {
    const [page] = windows.list();
    if (page) for (const use of waiting.splice(0)) use(page);
  };
  windows.onPageReady(serve);
  return (use) => {
    waiting.push(use);
    serve();
  };
}

/**
 * Shows a notice in a window, as soon as one is open. An empty text removes the notice. If it's about `file`, a button
 * shows that in the system's file manager.
 */
export type TellUser = (text: string, about?: string, file?: string) => void;

export function createTellUser(windows: Windows): TellUser {
  const whenWindow = createWhenWindow(windows);
  return (text, about, file) =>
    whenWindow((page) => windows.send(page, "host:notice", { text, about, file }));
}
