import type { ModelCallError } from "../modelCall";

/**
 * Whether the provider refuses the API key. Google answers with status 400, which can have other reasons too. So in
 * that case, the message must mention the key.
 */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
