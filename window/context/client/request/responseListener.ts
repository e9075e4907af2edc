import type { LLMResponseEvent } from "../../../../contract";

/** Listens to the events of one request until it ends or the returned function is called. */
export function listenToResponse(requestId: string, handle: (event: LLMResponseEvent) => void): () => void {
  const host: Partial<Window["hostAPI"]> | undefined = globalThis.window?.hostAPI;
  if (!host) throw new Error("hostAPI not available");
  const listener = (_event: object, response: LLMResponseEvent) => handle(response);
  if (host.onLLMResponseWithAutoCleanup) {
    const registered = host.onLLMResponseWithAutoCleanup(requestId, listener);
    return () => host.removeAutoCleanupListener?.(registered);
  }
  host.onLLMResponse?.(listener);
  return () => host.removeLLMResponseListener?.(listener);
}
