import type { ModelCallError } from "../modelCall";

/**
 * Whether the provider refuses the key itself. Other failures, such as an outage, say nothing of it. One vendor
 * answers a wrong key with status 400, like any wrong request.
 */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
