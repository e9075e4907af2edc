import { withTimeLimit } from "../../async/linkedAbort";
import { decodeAs } from "../../disk/textEncoding";
import { hostFetch } from "../../network/hostFetch";
import { ToolError } from "./tool";

const WAIT_MS = 30_000;
const LARGEST_PAGE = 10 * 1024 * 1024;
/** How many bytes at the beginning of a page are searched for the name of its encoding. */
const HEAD_BYTES = 1024;

export interface Page {
  type: string;
  text: string;
}

export async function fetchPage(
  address: URL,
  signal: AbortSignal,
  headers: Record<string, string>,
  staysElsewhere = false,
): Promise<Page> {
  const limited = withTimeLimit(signal, WAIT_MS);
  try {
    const response = await hostFetch(address, {
      headers,
      signal: limited,
      staysElsewhere,
    });
    if (!response.ok)
      throw new ToolError(`${address.host} answered ${response.status} ${response.statusText}.`);
    const type = response.headers.get("content-type") ?? "";
    if (type && !/text|json|xml|javascript|yaml/.test(type))
      throw new ToolError(
        `This address holds no text but ${type}. Download it with a command if you need it.`,
      );
    return { type, text: await readText(response) };
  } catch (error) {
    signal.throwIfAborted();
    if (error instanceof ToolError) throw error;
    if (limited.aborted) throw new ToolError(`${address.host} didn't answer within ${WAIT_MS / 1000} s.`);
    const { message, code } = error as NodeJS.ErrnoException;
    throw new ToolError(`${address.host} can't be reached: ${message || code}`);
  }
}

async function readText({ body, headers }: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += chunk.length;
    chunks.push(chunk);
    if (size > LARGEST_PAGE) break;
  }
  const page = Buffer.concat(chunks);
  // A `<meta>` element that names UTF-16 is wrong, and is ignored. In a page that is really written in UTF-16, the
  // search below finds no `<meta>` element, since it takes each byte for one character.
  const encoding =
    /charset="?([\w-]+)/i.exec(headers.get("content-type") ?? "") ??
    /<meta\s[^>]*charset\s*=\s*["']?(?!utf-?16|unicode)([\w-]+)/i.exec(
      page.toString("latin1", 0, HEAD_BYTES),
    );
  return decode(page, encoding?.[1]);
}

/** Falls back to UTF-8 if a page names no encoding, or one that doesn't exist. */
function decode(page: Uint8Array, encoding: string | undefined): string {
  try {
    return decodeAs(encoding, page);
  } catch {
    return decodeAs("utf-8", page);
  }
}
