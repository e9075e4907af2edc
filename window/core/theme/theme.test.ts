/*
 * Checks the references that views get, the generated light style sheet and whether texts are
 * legible in both themes. Legibility is computed from the palettes themselves with the contrast
 * formula of WCAG, which needs colours written as six hex digits.
 */
import { expect, test } from "vitest";
import { darkPalette, type PaletteGroup } from "./darkPalette";
import { lightPalette } from "./lightPalette";
import { lightThemeCss, themeColors, themeVarName } from "./themeColors";

test("views take references, which fall back to the dark value", () => {
  expect(themeVarName("unifiedUi", "accent")).toBe("--vantre-unifiedUi-accent");
  expect(themeColors.unifiedUi.background).toBe("var(--vantre-unifiedUi-background, #1b1b1b)");
  // The light palette lacks this group, so views get the plain value instead of a reference.
  expect(themeColors.taskColors.completed).toBe("#6BD483");
  // This token is plain although its group has light colours, since it is listed in
  // `PLAIN_TOKENS`.
  expect(themeColors.unifiedUi.subagentTabAccent).toBe(darkPalette.unifiedUi.subagentTabAccent);
});

test("the light theme redefines its own tokens and no others", () => {
  const lines = lightThemeCss.split("\n");
  // The selector and the closing brace take a line each, which leaves 127 tokens. Adding or
  // removing a light token changes this number.
  expect(lines).toHaveLength(129);
  expect(lines[1]).toBe("  --vantre-archiveColors-background: #f8f9fa;");
  expect(lines.at(-2)).toMatch(/--vantre-sourceBadge-skill: /);
  for (const [group, tokens] of Object.entries(lightPalette))
    for (const token of Object.keys(tokens)) expect(darkPalette[group as PaletteGroup]).toHaveProperty(token);
});

/**
 * Weighs the linear values of the three channels: "#000000" gives 0 and "#ffffff" gives 1.
 */
const luminance = (hex: string): number => {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => {
    const part = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
};
/**
 * Ranges from 1 for equal colours to 21 for black on white, which is 1.05 / 0.05. The order of the
 * arguments doesn't matter.
 */
const contrast = (a: string, b: string): number =>
  (Math.max(luminance(a), luminance(b)) + 0.05) / (Math.min(luminance(a), luminance(b)) + 0.05);

test.each(["dark", "light"])("texts of the %s theme can be read on its surfaces", (theme) => {
  // Light values lie over the dark ones, as in the style sheets, where a token without a light
  // value keeps its dark one.
  const colours = { ...darkPalette.unifiedUi, ...(theme === "light" ? lightPalette.unifiedUi : {}) };
  const { background, backgroundLight, backgroundLightHover, backgroundDark, accentInk, accent } = colours;
  for (const text of [
    "text",
    "secondaryText",
    "mutedText",
    "accentText",
    "warningText",
    "successText",
    "errorText",
  ] as const)
    for (const surface of [background, backgroundLight, backgroundLightHover, backgroundDark])
      expect(contrast(colours[text], surface), `${text} on ${surface}`).toBeGreaterThan(4.5);
  expect(contrast(accentInk, accent)).toBeGreaterThan(4.5);
});
