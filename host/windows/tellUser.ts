import type { Page, Windows } from "./windows";

/** Does something with a window: at once, or with the first one that opens. */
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

/** Shows a note in a window, as soon as there is one. An empty text removes the note with the same `about`. */
export function createTellUser(windows: Windows): (text: string, about?: string) => void {
  const whenWindow = createWhenWindow(windows);
  return (text, about) => whenWindow((page) => windows.send(page, "host:notice", { text, about }));
}
