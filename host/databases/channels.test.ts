import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { expect, it, onTestFinished } from "vitest";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import { databasesChannels } from "./channels";

it("sends nothing to a server that another account has replaced, until the user connects once more", async () => {
  let visits = 0;
  const server = createServer((socket) => {
    visits++;
    socket.destroy();
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  let isReplaced = true;
  const { requests } = databasesChannels({
    known: unmovedProjects,
    projects: { of: () => null },
    vault: { databaseSecrets: () => ({}), setDatabaseSecrets: async () => {} },
    folders: { onPageProject: () => {}, current: () => "/project" },
    localServers: {
      check: async (server, endpoint) => {
        if (isReplaced && endpoint === `http://localhost:${port}`) throw new Error("Another account has it.");
        return server as never;
      },
      connect: async () => {
        isReplaced = false;
      },
    },
  });
  const connect = (pageId: string) =>
    requests["get-database-structure"](
      { pageId, windowId: "window" },
      "postgres",
      `postgres://me:secret@localhost:${port}/shop?sslmode=disable`,
    );
  for (const page of ["one", "other"])
    expect(await connect(page)).toEqual({ error: "Another account has it." });
  expect(visits).toBe(0);
  expect(await connect("one")).toEqual({ error: expect.not.stringContaining("account") });
  expect(visits).toBe(1);
});
