/*
 * Builds app packages as zip files, installs them through the socket and sends HTTP requests to
 * the apps. A test writes a package, installs it by its path, asks for the app's address and
 * passes that to `askApp`.
 */
import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { type IncomingMessage, type RequestOptions, request } from "node:http";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import type { AppInstallOptions } from "../../contract";
import type { SocketClient } from "./socketClient";

/** An app with a server when it has a server.cjs, else with a page alone. Answers the package's path. */
export async function writePackage(
  folder: string,
  manifest: Record<string, unknown>,
  files: Record<string, string> = { "index.html": "<h1>Hello</h1>" },
): Promise<string> {
  const serve = "server.cjs" in files ? { mode: "node", entry: "server.cjs" } : { mode: "static", dir: "." };
  // The manifest is spread last, so it can replace the default name, version and `serve`.
  const all = {
    "vantre-app.json": JSON.stringify({ name: manifest.id, version: "1.0.0", serve, ...manifest }),
    ...files,
  };
  // A random name lets several packages, even of the same app, lie in one folder.
  const path = join(folder, `${randomUUID()}.vtr`);
  await writeFile(
    path,
    zipSync(Object.fromEntries(Object.entries(all).map(([name, text]) => [name, strToU8(text)]))),
  );
  return path;
}

export async function installPackage(client: SocketClient, path: string, options?: AppInstallOptions) {
  // The preview comes first and its answer is dropped; a preview that fails keeps the install from
  // being sent.
  await client.request("apps:previewVtr", path);
  return client.request("apps:installVtr", path, options);
}

export async function addressOfApp(client: SocketClient, appId: string): Promise<string> {
  const answer = await client.request("apps:resolveUrl", appId);
  // Turns a refusal in the answer into an exception, so callers get a plain address.
  if (!answer.ok) throw new Error(answer.error);
  return answer.url;
}

/** Node doesn't resolve an app's name, so it only stands in the request. */
export const askApp = (address: string, path: string, options: RequestOptions = {}, body?: string) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    const { host, port } = new URL(address);
    request(
      { host: "127.0.0.1", port, path, agent: false, ...options, headers: { host, ...options.headers } },
      resolve,
    )
      .on("error", reject)
      .end(body);
  });
