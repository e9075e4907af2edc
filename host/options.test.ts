/*
 * Checks on Windows that a path typed in the wrong case comes back as the disk spells it.
 */
import { expect, it } from "vitest";
import { readOptions } from "./options";

it.runIf(process.platform === "win32")("knows the file to open by its name on the disk", () => {
  const folder = process.cwd();
  const { target } = readOptions(["PACKAGE.json"], {}, folder.toLowerCase());
  expect(target).toBe(`${folder}\\package.json`);
});
