import type { ModelCallError } from "../modelCall";

/**
 * Whether a call failed because the provider refuses the key. One vendor sends status 400 for a wrong key, as for any
 * invalid request, so there the message decides.
 */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
