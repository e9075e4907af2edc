import type { WebPage } from "../pages/webPage";

/** A page that waits for its tab is closed when no tab has taken it, and no agent has used it, for this long. */
const UNTAKEN_MS = 10 * 60_000;

export type Handovers = ReturnType<typeof createHandovers>;

/**
 * Finds the tab for a page. The host sends an id when it asks a window to open a tab, and the new tab answers with this
 * id.
 */
export function createHandovers() {
  const offered = new Map<string, { page: WebPage; timer: NodeJS.Timeout }>();
  const expected = new Map<
    string,
    { resolve(claim: { loading: Promise<WebPage> }): void; actsFreely: boolean }
  >();

  function take(correlationId: string): WebPage | undefined {
    const offer = offered.get(correlationId);
    offered.delete(correlationId);
    clearTimeout(offer?.timer);
    return offer?.page;
  }

  const offerOf = (page: WebPage) => [...offered.values()].find((offer) => offer.page === page);

  return {
    /** Puts `page` into the tab that answers with this id. */
    offer(correlationId: string, page: WebPage): void {
      const timer = setTimeout(() => take(correlationId)?.close(), UNTAKEN_MS).unref();
      offered.set(correlationId, { page, timer });
    },
    take,
    keepLonger: (page: WebPage): void => void offerOf(page)?.timer.refresh(),
    isUntaken: (page: WebPage): boolean => offerOf(page) !== undefined,
    /** Waits until a tab answers with this id. Resolves to undefined if none does in time. */
    expect: (correlationId: string, ms: number, actsFreely: boolean) =>
      new Promise<{ loading: Promise<WebPage> } | undefined>((resolve) => {
        expected.set(correlationId, { resolve, actsFreely });
        setTimeout(resolve, ms, undefined).unref();
      }).finally(() => expected.delete(correlationId)),
    /** Whether the page may do everything, such as saving downloads. Undefined if no agent requested the load. */
    actsFreely: (correlationId: string): boolean | undefined =>
      correlationId ? (expected.get(correlationId)?.actsFreely ?? false) : undefined,
    claim: (correlationId: string, loading: Promise<WebPage>): void =>
      expected.get(correlationId)?.resolve({ loading }),
  };
}
