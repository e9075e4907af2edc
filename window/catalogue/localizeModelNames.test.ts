/*
 * Checks that a hosted model's size is translated, alone or after the provider's name, while a
 * custom name stays as it is and a missing one becomes empty text.
 */
import { expect, test } from "vitest";
import { i18n } from "../i18n";
import { localizeModelDisplayName } from "./localizeModelNames";

test.each([
  ["Large", "Groß"],
  ["Vantre Large", "Vantre Groß"],
  ["Vantre (Beta) · Large", "Vantre (Beta) · Groß"],
  ["Custom Large", "Custom Large"],
  [undefined, ""],
])("%s is shown as %s where sizes have other names", async (name, shown) => {
  i18n.addResource("de", "common", "modelTier.Large", "Groß");
  await i18n.changeLanguage("de");
  expect(localizeModelDisplayName(name)).toBe(shown);
});
