/** The most lines that a server may send in a second. Each `BYTES_PER_LINE` bytes count as one more line. */
const MOST_LINES = 1000;
const BYTES_PER_LINE = 20_000;

/**
 * Slows down servers that talk without end, since one thread serves them all. Call the returned function with each
 * piece that a server sent: it tells for how many milliseconds the next one has to wait.
 */
export function flowLimit(): (bytes: number, lines: number) => number {
  let began = 0;
  let said = 0;
  return (bytes, lines) => {
    const now = Date.now();
    if (now - began >= 1000) [began, said] = [now, 0];
    said += lines + bytes / BYTES_PER_LINE;
    return said < MOST_LINES ? 0 : began + 1000 - now;
  };
}
