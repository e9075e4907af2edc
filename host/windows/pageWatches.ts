import type { Caller } from "../channels";
import type { Windows } from "./windows";

interface Watch {
  /** how many parts of the page want it */
  count: number;
  end(): void;
}

/**
 * A page is one loaded window of Vantre. This runs `watch` for each thing that a page wants to be told of, such as a
 * file. The function that it returns is called when the page stops this watch, or is gone.
 */
export function createPageWatches(
  windows: Pick<Windows, "onPageGone">,
  watch: (page: Caller, name: string) => () => void,
) {
  /** First by page, then by name. Each page is told of each change once, so it has one watch for each thing. */
  const watches = new Map<string, Map<string, Watch>>();
  windows.onPageGone(({ pageId }) => {
    for (const { end } of watches.get(pageId)?.values() ?? []) end();
    watches.delete(pageId);
  });
  return {
    start(page: Caller, name: string): void {
      const ofPage = watches.get(page.pageId) ?? new Map<string, Watch>();
      watches.set(page.pageId, ofPage);
      const wanted = ofPage.get(name) ?? { count: 0, end: watch(page, name) };
      ofPage.set(name, wanted);
      wanted.count++;
    },
    stop({ pageId }: Caller, name: string): void {
      const wanted = watches.get(pageId)?.get(name);
      if (!wanted || --wanted.count > 0) return;
      watches.get(pageId)?.delete(name);
      wanted.end();
    },
  };
}
