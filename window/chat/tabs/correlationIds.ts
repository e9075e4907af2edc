/** The id of the host's request that opened each browser tab. The tab's page reports it once it's ready. */
const correlationIds = new Map<string, string>();

export const setTabCorrelationId = (tabId: string, correlationId: string): void =>
  void correlationIds.set(tabId, correlationId);

export const peekTabCorrelationId = (tabId: string): string | undefined => correlationIds.get(tabId);

export function takeTabCorrelationId(tabId: string): string | undefined {
  const correlationId = correlationIds.get(tabId);
  correlationIds.delete(tabId);
  return correlationId;
}
