import type { ModelCallError } from "../modelCall";

/** Whether the provider refuses the key. Google does so with status 400, so the message decides there. */
export const refusesKey = ({ message, details: { status } }: ModelCallError): boolean =>
  status === 401 || status === 403 || (status === 400 && /api.?key/i.test(message));
