/*
 * Builds the token rules and colours of an editor theme from the CSS variables that the document
 * has at that moment. Each variable is looked up by group and token, trimmed and turned into
 * hexadecimal. The result is a snapshot, so it has to be built again, after the document has
 * changed, whenever the theme does.
 */
import type { editor } from "monaco-editor";
import { type Palette, type PaletteGroup, themeVarName } from "../../core";

/** The editor only accepts hexadecimal colours. */
function hexColour(colour: string): string {
  // Without any digits, `match` gives null and all four stay undefined. That does no harm, since
  // such a text is returned as it is below.
  const [red, green, blue, alpha] = colour.match(/[\d.]+/g)?.map(Number) ?? [];
  if (!colour.startsWith("rgb")) return colour;
  const digits = (value: number) => Math.round(value).toString(16).padStart(2, "0");
  // `rgba(10, 128, 255, 0.5)` becomes `#0a80ff80`: 10 is padded to "0a", and 0.5 * 255 = 127.5
  // rounds to 128, which is "80".
  return `#${[red, green, blue].map(digits).join("")}${alpha === undefined ? "" : digits(alpha * 255)}`;
}

export function codeEditorColours(): Pick<editor.IStandaloneThemeData, "rules" | "colors"> {
  const style = getComputedStyle(document.documentElement);
  const colour = <Group extends PaletteGroup>(group: Group, token: keyof Palette[Group] & string) =>
    hexColour(style.getPropertyValue(themeVarName(group, token)).trim());
  // Token rules take their colour without the "#", while the entries of `colors` keep it.
  const rule = (token: string, foreground: string) => ({ token, foreground: foreground.replace("#", "") });
  return {
    rules: [
      rule("comment", colour("unifiedUi", "mutedText")),
      rule("number", colour("unifiedUi", "successText")),
      rule("type", colour("sourceBadge", "windsurf")),
      rule("keyword", colour("sourceBadge", "copilot")),
      rule("identifier", colour("unifiedUi", "infoAccentText")),
    ],
    colors: {
      "editor.background": colour("unifiedUi", "backgroundDark"),
      "editorLineNumber.foreground": colour("unifiedUi", "mutedText"),
      "editor.lineHighlightBackground": colour("unifiedUi", "backgroundLight"),
      "diffEditor.insertedTextBackground": colour("diffColors", "diffRowAddDark"),
      "diffEditor.insertedLineBackground": colour("diffColors", "diffRowAddLight"),
      "diffEditor.removedTextBackground": colour("diffColors", "diffRowRemoveDark"),
      "diffEditor.removedLineBackground": colour("diffColors", "diffRowRemoveLight"),
    },
  };
}
