import type { ModelCallError } from "../modelCall";

/**
 * Whether a call failed because the provider refuses the key. Status 400 stands for any invalid request, but one vendor
 * also sends it for a wrong key. So there the message decides.
 */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
