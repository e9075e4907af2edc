/** The fields in which providers name the kind of an error, the most exact one first. */
interface ErrorKind {
  code?: string | number | null;
  status?: string | number | null;
  type?: string | null;
}

/** Words in the names of errors, with the matching HTTP status. Every vendor has its own names. */
const STATUSES: [RegExp, number][] = [
  [/billing|balance|credit|payment|arrear/i, 402],
  [/rate.?limit|too.?many|throttl|exhausted|quota/i, 429],
  [/overload|unavailable|capacity|busy/i, 503],
  [/time.?out|timed.?out|deadline/i, 504],
  [/authent|api.?key/i, 401],
  [/permission|forbidden|denied|policy|filter|moderat|safety|country|deactivated/i, 403],
  [/not.?found/i, 404],
  [/too.?large/i, 413],
  [/invalid|bad.?request|validation|precondition|unsupported|context.?length/i, 400],
  [/api.?error|server.?error|internal/i, 500],
];

/**
 * Returns the HTTP status that fits an error. If an answer fails after it has begun, the provider can't send an HTTP
 * status any more, but only the error's name. The status is then found by that name.
 */
export function refusalStatus(error: ErrorKind | string): number | undefined {
  if (typeof error === "string") return undefined;
  const { code, status, type } = error;
  const told = [code, status, type];
  const number = told.map(Number).find((one) => Number.isInteger(one) && one >= 400 && one < 600);
  if (number) return number;
  for (const name of told) {
    const known = typeof name === "string" && STATUSES.find(([words]) => words.test(name));
    if (known) return known[1];
  }
  return undefined;
}
