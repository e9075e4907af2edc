/*
 * Serves a small page from a local HTTP server and checks that fetchPage decodes it with the
 * charset named in the header or in a meta element.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it, onTestFinished } from "vitest";
import { fetchPage } from "./fetchPage";

it.each([
  ["text/html; charset=windows-1252", ""],
  ["text/html", '<meta charset="windows-1252">'],
  ["text/html", '<meta http-equiv="Content-Type" content="text/html; charset=windows-1252">'],
])("reads a page in the encoding that it names: %s %s", async (type, head) => {
  const server = createServer((_request, response) => {
    // Latin-1 turns \x80 into the single byte 0x80, which is € in Windows-1252 but malformed in
    // UTF-8.
    response.writeHead(200, { "content-type": type }).end(Buffer.from(`${head}Café 2 \x80`, "latin1"));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const address = new URL(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  expect((await fetchPage(address, new AbortController().signal, {})).text).toBe(`${head}Café 2 €`);
});
