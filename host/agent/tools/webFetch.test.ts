/*
 * Checks that fetching from a local server works only for a call that was prepared with consent. A
 * real server counts the requests, while the look-up of the host is mocked to give a wrong or a
 * right answer.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it, vi } from "vitest";
import { leadsToThisMachine } from "../../network/leadsToThisMachine";
import type { Threads } from "../../threads/threads";
import type { ToolContext } from "./tool";
import { createWebFetch } from "./webFetch";

vi.mock("../../network/leadsToThisMachine", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  leadsToThisMachine: vi.fn(),
}));

it("reads a server of this machine only with consent, even if the look-up of its name didn't show where it is", async () => {
  let requests = 0;
  const server = createServer((_request, response) => {
    requests++;
    response.setHeader("content-type", "text/plain").end("secret");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const context = { signal: new AbortController().signal } as ToolContext;
  // Each prepared call keeps the look-up answer it got, so the unasked one stays refused after the
  // mock changes.
  const prepare = (isHere: boolean) => {
    vi.mocked(leadsToThisMachine).mockResolvedValue(isHere);
    return createWebFetch({} as Threads).prepare({ url }, context);
  };
  try {
    const unasked = await prepare(false);
    expect(unasked.consent).toBeUndefined();
    await expect(unasked.run()).rejects.toThrow("leads to a server of this machine");
    const asked = await prepare(true);
    expect(asked.consent).toBeDefined();
    expect(await asked.run()).toEqual({ raw: "secret" });
    // The connection from the allowed request is still open.
    await expect(unasked.run()).rejects.toThrow("leads to a server of this machine");
    // Three runs were made, but only the approved one reached the server.
    expect(requests).toBe(1);
  } finally {
    server.close().closeAllConnections();
  }
});
