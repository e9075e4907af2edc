import { darkPalette, type Palette, type PaletteGroup } from "./darkPalette";
import { lightPalette } from "./lightPalette";

export const themeVarName = (group: string, token: string): string => `--vantre-${group}-${token}`;

/** The colours that identify some kinds of tabs. They are the same in both themes. */
const PLAIN_TOKENS = ["subagentTabAccent", "routinesTabAccent"];

/** The palette for styles written in code. Its values refer to CSS variables, so they follow the theme. */
export const themeColors: Palette = Object.fromEntries(
  Object.entries(darkPalette).map(([group, tokens]) => [
    group,
    group in lightPalette ? referTo(group as PaletteGroup, tokens) : tokens,
  ]),
) as Palette;

function referTo(group: PaletteGroup, tokens: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(tokens).map(([token, value]) => [
      token,
      PLAIN_TOKENS.includes(token) ? value : `var(${themeVarName(group, token)}, ${value})`,
    ]),
  );
}

const cssBlock = (selector: string, palette: Record<string, Record<string, string>>): string =>
  `${selector} {\n${Object.entries(palette)
    .flatMap(([group, tokens]) =>
      Object.entries(tokens).map(([token, value]) => `  ${themeVarName(group, token)}: ${value};`),
    )
    .join("\n")}\n}`;

/** The colours as CSS variables for the style sheets. */
export const darkThemeCss = cssBlock(":root", darkPalette);
export const lightThemeCss = cssBlock(':root[data-theme="light"]', lightPalette);
