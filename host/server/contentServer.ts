import { randomBytes } from "node:crypto";
import { realpath } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { join, relative, resolve, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { contentType } from "../disk/contentType";
import { isInside } from "../disk/followLinks";
import { sendFile } from "./sendFile";

export interface ContentServer {
  origin: string;
  /** Vantre's window puts this before a file's path to get the file's address */
  address: string;
  /**
   * Returns a file's address for showing the file in a browser tab. With this address, a page in the tab can load only
   * files of the project or chat that it belongs to. With `address`, it could load the files of all open projects.
   */
  addressOf(path: string, project: string | null): string | null;
  /**
   * The addresses of this server contain secret keys, which agents mustn't learn. This replaces the addresses in a text
   * with the paths of the files. Every text from a browser tab must go through this before an agent gets it.
   */
  withoutKeys(text: string): string;
  close(): void;
}

/**
 * Serves files of open projects and attachments of chats. This server has its own origin, so that scripts in these
 * files can't call the host as a window does.
 *
 * The windows know a secret address, under which they get all these files. When a window asks for a file, the server
 * redirects it to another address, which opens only the file's project or the chat's attachments. So if the file is a
 * web page, the page can't load files of other projects.
 */
export async function startContentServer(openedProjects: () => string[]): Promise<ContentServer> {
  const windowKey = newKey();
  const folders = new Map<string, string>();
  const keys = new Map<string, string>();

  const server = createServer((request, response) => {
    serve(request, response).catch(() => refuse(response, 404, "There is no such file."));
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", failed);
    server.listen(0, "127.0.0.1", listening);
  });
  const host = `127.0.0.1:${(server.address() as { port: number }).port}`;

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(`http://${host}${request.url}`);
    const [key, ...segments] = url.pathname.slice(1).split("/").map(decodeURIComponent);
    const folder = folders.get(key);
    const isRead = request.method === "GET" || request.method === "HEAD";
    if (request.headers.host !== host || !isRead || !(folder || key === windowKey))
      return refuse(response, 403, "This address isn't valid.");
    if (folder) return sendFrom(folder, segments.join("/"), request, response);

    const address = addressOf(segments.join("/"), url.searchParams.get("project"));
    if (!address) return refuse(response, 403, "This file isn't part of an open project.");
    response.writeHead(302, { Location: new URL(address).pathname, "Cache-Control": "no-store" });
    response.end();
  }

  function addressOf(path: string, project: string | null): string | null {
    const place = locate(path, project, openedProjects());
    if (!place) return null;
    const inner = relative(place.folder, place.file).split(sep).map(encodeURIComponent).join("/");
    return `http://${host}/${keyOf(place.folder)}/${inner}`;
  }

  function withoutKeys(text: string): string {
    let clean = text;
    for (const [key, folder] of folders) {
      const { pathname } = pathToFileURL(folder);
      clean = clean
        .replaceAll(`http://${host}/${key}`, () => `vantre-file://local${pathname}`)
        .replaceAll(key, () => pathname.slice(1));
    }
    return clean;
  }

  function keyOf(folder: string): string {
    const key = keys.get(folder) ?? newKey();
    keys.set(folder, key);
    folders.set(key, folder);
    return key;
  }

  return {
    origin: `http://${host}`,
    address: `http://${host}/${windowKey}`,
    addressOf,
    withoutKeys,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}

const newKey = () => randomBytes(24).toString("base64url");

const CHAT_MEDIA = /^(.*[/\\]\.vantre[/\\]chats(?:\.guest)?[/\\]chat-[^/\\]+[/\\]media)[/\\][^/\\]+$/;

/** The folder from which a file is served: a chat's media folder or an open project. Null for any other file. */
function locate(
  path: string,
  project: string | null,
  projects: string[],
): { folder: string; file: string } | null {
  const file = resolve(/^[a-z]:/i.test(path) ? path : `/${path}`);
  const media = file.match(CHAT_MEDIA)?.[1];
  if (media) return { folder: media, file };
  const folder = projects.filter((opened) => isInside(file, opened)).sort((a, b) => b.length - a.length)[0];
  if (folder) return { folder, file };
  // A link in a chat may be relative to the project's folder.
  return project && projects.includes(project) ? { folder: project, file: join(project, path) } : null;
}

async function sendFrom(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const [root, file] = await Promise.all([realpath(folder), realpath(join(folder, path))]);
  if (!isInside(file, root)) return refuse(response, 403, "This file lies outside its folder.");
  const type = contentType(file);
  await sendFile(request, response, file, {
    "Content-Type": type,
    // Browsers don't show a PDF in a sandbox. A PDF's scripts can't reach anything outside the PDF anyway.
    ...(type === "application/pdf" ? {} : { "Content-Security-Policy": SANDBOX }),
    "X-Content-Type-Options": "nosniff",
    "Referrer-Policy": "no-referrer",
    "Cache-Control": "private, no-cache",
  });
}

/** Without `allow-same-origin`, a page can show other files of its folder, but its scripts can't read them. */
const SANDBOX = "sandbox allow-scripts allow-forms allow-modals allow-popups allow-downloads";

function refuse(response: ServerResponse, status: number, reason: string): void {
  if (!response.headersSent) response.writeHead(status, { "Content-Type": "text/plain; charset=utf-8" });
  response.end(reason);
}
