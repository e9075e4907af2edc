import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { openToRead } from "../disk/readFile";

/**
 * Files are sent in pieces of this size. Before each piece, the host may do other work, so fewer and larger pieces are
 * faster.
 */
const PIECE_BYTES = 512 * 1024;

/**
 * Answers a request with the content of a file. If the request has a `Range` header, as those of media players do, only
 * that part of the file is sent. Rejects if the file doesn't exist.
 */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  headers: OutgoingHttpHeaders,
): Promise<void> {
  const file = await openToRead(path);
  try {
    const stats = await file.stat();
    if (!stats.isFile()) throw new Error(`${path} is no file`);
    const range = readRange(request.headers.range, stats.size);
    if (range === "unsatisfiable") {
      response.writeHead(416, { "Content-Range": `bytes */${stats.size}` }).end();
      return;
    }
    const { start, end } = range ?? { start: 0, end: stats.size - 1 };
    response.writeHead(range ? 206 : 200, {
      ...headers,
      "Accept-Ranges": "bytes",
      "Content-Length": end - start + 1,
      ...(range ? { "Content-Range": `bytes ${start}-${end}/${stats.size}` } : {}),
    });
    if (request.method === "HEAD" || stats.size === 0) response.end();
    else
      await pipeline(
        file.createReadStream({ start, end, autoClose: false, highWaterMark: PIECE_BYTES }),
        response,
      );
  } finally {
    await file.close();
  }
}

/**
 * Returns the part of the file that the header asks for, or null if the whole file is to be sent. A request for several
 * parts also gets the whole file, which HTTP allows.
 */
function readRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | "unsatisfiable" | null {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (!first && !last) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : "unsatisfiable";
}
