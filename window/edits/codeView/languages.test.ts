/*
 * Checks that a path's last name decides its language, whatever its case, and that dots in folder
 * names don't count.
 */
import { expect, it } from "vitest";
import { diffBlockExtension, languageOfExtension } from "./languages";

it.each([
  ["src/Main.TS", "typescript"],
  ["web/Dockerfile", "docker"],
  ["web\\dev.Dockerfile", "docker"],
  ["Makefile", "makefile"],
  ["conf.json/README", "markdown"],
])("%s is shown as %s", (path, language) => {
  expect(languageOfExtension(diffBlockExtension(path))).toBe(language);
});
