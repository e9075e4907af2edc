import type { WebPage } from "../pages/webPage";

/** A page that no tab has taken by then is closed, unless the agent goes on using it. */
const UNTAKEN_MS = 10 * 60_000;

export type Handovers = ReturnType<typeof createHandovers>;

/** Joins what the host asked a window to open with the view that then loads it, by a correlation id. */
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
    /** The view that loads with this id shows this page instead. */
    offer(correlationId: string, page: WebPage): void {
      const timer = setTimeout(() => take(correlationId)?.close(), UNTAKEN_MS).unref();
      offered.set(correlationId, { page, timer });
    },
    take,
    keepLonger: (page: WebPage): void => void offerOf(page)?.timer.refresh(),
    isUntaken: (page: WebPage): boolean => offerOf(page) !== undefined,
    /** The load that a view begins with this id; nothing when none does in time. */
    expect: (correlationId: string, ms: number, actsFreely: boolean) =>
      new Promise<{ loading: Promise<WebPage> } | undefined>((resolve) => {
        expected.set(correlationId, { resolve, actsFreely });
        setTimeout(resolve, ms, undefined).unref();
      }).finally(() => expected.delete(correlationId)),
    /** Whether the page of this load may act freely; nothing when nobody asked a window for the load. */
    actsFreely: (correlationId: string): boolean | undefined =>
      correlationId ? (expected.get(correlationId)?.actsFreely ?? false) : undefined,
    claim: (correlationId: string, loading: Promise<WebPage>): void =>
      expected.get(correlationId)?.resolve({ loading }),
  };
}
