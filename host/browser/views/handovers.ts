import type { WebPage } from "../pages/webPage";

/**
 * A page waits for the tab that will show it. If no tab comes and no agent uses the page for this long, the page is
 * closed.
 */
const UNTAKEN_MS = 10 * 60_000;

export type Handovers = ReturnType<typeof createHandovers>;

/**
 * Brings browser pages and Vantre's tabs together. When the host asks a window to open a tab for a page, it sends an
 * id. The new tab then names this id. There are two cases:
 * - The page is already open. The host calls `offer`, and the tab calls `take`.
 * - The tab itself shall load the page that an agent wants. The host calls `expect`, and the tab calls `claim`.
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
    /** Keeps `page` for the tab that will name this id. */
    offer(correlationId: string, page: WebPage): void {
      const timer = setTimeout(() => take(correlationId)?.close(), UNTAKEN_MS).unref();
      offered.set(correlationId, { page, timer });
    },
    take,
    keepLonger: (page: WebPage): void => void offerOf(page)?.timer.refresh(),
    isUntaken: (page: WebPage): boolean => offerOf(page) !== undefined,
    /** Waits until a tab names this id and loads its page. Resolves to undefined if that takes longer than `ms`. */
    expect: (correlationId: string, ms: number, actsFreely: boolean) =>
      new Promise<{ loading: Promise<WebPage> } | undefined>((resolve) => {
        expected.set(correlationId, { resolve, actsFreely });
        setTimeout(resolve, ms, undefined).unref();
      }).finally(() => expected.delete(correlationId)),
    /**
     * Whether the page that the tab loads may do everything, such as saving downloads. This depends on the agent that
     * wanted the page. Returns undefined if no agent wanted it.
     */
    actsFreely: (correlationId: string): boolean | undefined =>
      correlationId ? (expected.get(correlationId)?.actsFreely ?? false) : undefined,
    claim: (correlationId: string, loading: Promise<WebPage>): void =>
      expected.get(correlationId)?.resolve({ loading }),
  };
}
