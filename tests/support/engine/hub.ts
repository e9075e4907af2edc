import { createHash } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { CATALOGUE } from "../../../host/localEngine/catalogue";

/** What goes wrong with one download: half of it comes before a cut or a stall. */
type Mishap = "cut" | "stall" | "wrongByte" | "noRanges" | "signInPage";

export interface Hub {
  address: string;
  /** for the next downloads, one each */
  mishaps: Mishap[];
  /** the byte at which each download was asked to begin */
  starts: number[];
  /** what the listing says of the file */
  lfs: { oid?: string; size: number };
  stop(): Promise<void>;
}

/** A model hub on this machine at which every model of the catalogue has this content. */
export async function startHub(content: Buffer): Promise<Hub> {
  const server = createServer(({ url = "", headers }, response) => {
    const model = CATALOGUE.find(({ repository }) => url.includes(`/${repository}/`));
    if (model && url === `/api/models/${model.repository}/tree/main`)
      return response.end(JSON.stringify([{ path: "README.md" }, { path: model.primaryFile, lfs: hub.lfs }]));
    if (model && url === `/${model.repository}/resolve/main/${model.primaryFile}`)
      return response.writeHead(302, { location: "/store" }).end();
    if (url !== "/store") return response.writeHead(404).end();

    const mishap = hub.mishaps.shift();
    const asked = Number(headers.range?.match(/^bytes=(\d+)-$/)?.[1] ?? 0);
    hub.starts.push(asked);
    if (mishap === "signInPage")
      return response.writeHead(200, { "content-type": "text/html" }).end("<!doctype html>");
    const start = mishap === "noRanges" ? 0 : asked;
    const body = content.subarray(start);
    response.writeHead(start ? 206 : 200, { "content-length": body.length });
    if (mishap === "wrongByte") response.end(Buffer.concat([Buffer.of(body[0] ^ 1), body.subarray(1)]));
    else if (mishap !== "cut" && mishap !== "stall") response.end(body);
    else response.write(body.subarray(0, body.length / 2), () => mishap === "cut" && response.socket?.end());
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const hub: Hub = {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    mishaps: [],
    starts: [],
    lfs: { oid: createHash("sha256").update(content).digest("hex"), size: content.length },
    stop: () => new Promise((resolve) => server.close(() => resolve()).closeAllConnections()),
  };
  return hub;
}
