import { request } from "node:http";
import { Readable } from "node:stream";
import type { hostFetch } from "./hostFetch";

/** Whether the server at this socket gives any HTTP answer in time. */
export const answers = (socketPath: string, timeout: number): Promise<boolean> =>
  new Promise((resolve) => {
    request(
      { socketPath, method: "HEAD", agent: false, signal: AbortSignal.timeout(timeout) },
      (response) => {
        response.destroy();
        resolve(true);
      },
    )
      .on("error", () => resolve(false))
      .end();
  });

/** A `fetch` for a local app's server, which listens at a socket file. Of the address, only the path is used. */
export const socketFetch =
  (socketPath: string): typeof hostFetch =>
  (address, { method, headers, body, signal } = {}) =>
    new Promise((resolve, reject) => {
      const head = {
        method,
        path: new URL(address).pathname,
        headers: Object.fromEntries(new Headers(headers)),
      };
      request({ socketPath, agent: false, signal: signal ?? undefined, ...head }, (answer) => {
        const status = answer.statusCode ?? 502;
        const content = [204, 205, 304].includes(status) ? null : (Readable.toWeb(answer) as ReadableStream);
        const fields = Object.entries(answer.headers).map(([name, value]): [string, string] => [
          name,
          String(value),
        ]);
        resolve(
          new Response(content, { status: status < 200 || status > 599 ? 502 : status, headers: fields }),
        );
      })
        .on("error", reject)
        .end(body ?? undefined);
    });
