/*
 * Checks leadsToThisMachine against many spellings of this machine's address, and against hosts
 * that lead elsewhere.
 */
import { networkInterfaces } from "node:os";
import { expect, it } from "vitest";
import { leadsToThisMachine } from "./leadsToThisMachine";

it("knows every address that leads to this machine", async () => {
  const own = Object.values(networkInterfaces()).flatMap((all) => all ?? []);
  const [{ address }] = own.filter(({ family }) => family === "IPv4");
  const here = [
    "localhost",
    "app.localhost",
    "127.1",
    "2130706433",
    "0.0.0.0",
    "[::1]",
    "[::]",
    "[::ffff:127.0.0.1]",
    "[::ffff:0.0.0.0]",
    "localhost.",
    address,
    `[::ffff:${address}]`,
  ];
  for (const host of here)
    expect([host, await leadsToThisMachine(new URL(`http://${host}:3000/`))]).toEqual([host, true]);
  // Comparing pairs makes a failed check name its host.
  for (const host of ["203.0.113.7", "[2001:db8::1]", "nowhere.invalid"])
    expect([host, await leadsToThisMachine(new URL(`http://${host}/`))]).toEqual([host, false]);
});
