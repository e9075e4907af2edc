import type { Caller } from "../channels";
import type { Windows } from "./windows";

/**
 * A page is one loaded window of Vantre. This runs `watch` for each thing that a page wants to be told of, such as a
 * file. The function that it returns is called when the page stops this watch, or is gone.
 */
export function createPageWatches(
  windows: Pick<Windows, "onPageGone">,
  watch: (page: Caller, name: string) => () => void,
) {
  /** The functions that end the watches: first by page, then by name. Several parts of a page may watch the same. */
  const watches = new Map<string, Map<string, (() => void)[]>>();
  windows.onPageGone(({ pageId }) => {
    for (const ends of watches.get(pageId)?.values() ?? []) for (const end of ends) end();
    watches.delete(pageId);
  });
  return {
    start(page: Caller, name: string): void {
      const ofPage = watches.get(page.pageId) ?? new Map<string, (() => void)[]>();
      watches.set(page.pageId, ofPage);
      ofPage.set(name, [...(ofPage.get(name) ?? []), watch(page, name)]);
    },
    stop: ({ pageId }: Caller, name: string): void => watches.get(pageId)?.get(name)?.pop()?.(),
  };
}
