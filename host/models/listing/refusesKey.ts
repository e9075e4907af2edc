import type { ModelCallError } from "../modelCall";

/**
 * Tells a key that the provider doesn't take from an outage, which says nothing of the key. One vendor answers a
 * wrong key like any other wrong request.
 */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
