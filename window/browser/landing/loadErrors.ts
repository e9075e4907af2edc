/**
 * Gives the numeric codes of failed page loads names, by which texts and suggestions are chosen.
 */
const NAMES = {
  failed: [-2],
  fileMissing: [-6],
  timedOut: [-7],
  networkChanged: [-21],
  connectionClosed: [-100],
  connectionReset: [-101],
  connectionRefused: [-102],
  addressNotFound: [-105],
  noInternet: [-106],
  addressUnreachable: [-109],
  sslMismatch: [-113],
  connectionTimedOut: [-118],
  proxyFailed: [-130],
  certError: [-200, -201, -202, -203, -204, -205, -208, -210, -211, -212, -213, -217],
  certRevoked: [-206],
  certInvalid: [-207],
  invalidUrl: [-300],
  schemeNotAllowed: [-301, -302],
  tooManyRedirects: [-310],
  unsafeRedirect: [-311],
  unsafePort: [-312],
  emptyResponse: [-324],
};

export type LoadErrorName = keyof typeof NAMES;

/**
 * The first list with the code wins, so a code belongs in one list only. -201 gives "certError";
 * an unlisted code gives undefined, for which callers need a fallback.
 */
export const loadErrorName = (code: number): LoadErrorName | undefined =>
  (Object.keys(NAMES) as LoadErrorName[]).find((name) => NAMES[name].includes(code));
