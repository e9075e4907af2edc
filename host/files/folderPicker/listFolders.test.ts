/*
 * Checks on Windows that a path in quotes and a bare drive letter both lead to the right folder.
 */
import { expect, it } from "vitest";
import { listFolders } from "./listFolders";

it.runIf(process.platform === "win32")("finds a folder by its path as Explorer copies it", async () => {
  expect(await listFolders(`"${process.cwd()}"`)).toMatchObject({ path: process.cwd() });
  expect(await listFolders("c:")).toMatchObject({ path: "c:\\" });
});
