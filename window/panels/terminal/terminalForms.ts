import type { ITerminalOptions } from "@xterm/xterm";
import type { TerminalProfile } from "../../../contract";
import { darkPalette } from "../../core";
import { designTokens } from "../../kit";
import type { TerminalMeta } from "./terminalStore";

/** Terminals are dark in the light theme too, because programs choose their colours for a dark background. */
export const TERMINAL_COLOURS = {
  background: darkPalette.unifiedUi.backgroundDark,
  foreground: darkPalette.unifiedUi.text,
};

export const shellName = ({ shell }: TerminalMeta): string => shell.split(/[\\/]/).at(-1) || shell;

/** The differences between the platforms' terminals. */
export function terminalForm(platform: string, osVersion = "") {
  const isWindows = platform === "win32";
  const build = osVersion.split(".").at(-1)?.trim() ?? "";
  const options: ITerminalOptions = {
    cursorBlink: true,
    fontFamily: designTokens.typography.fontFamilyMonospace,
    fontSize: isWindows ? 12 : 14,
    // At the font's own line height, some fonts' underscores are cut off.
    lineHeight: 1.1,
    minimumContrastRatio: 4.5,
    scrollback: 10_000,
    theme: TERMINAL_COLOURS,
    ...(isWindows && {
      windowsPty: { backend: "conpty", buildNumber: /^\d+$/.test(build) ? Number(build) : undefined },
    }),
  };
  return {
    options,
    usesGpu: isWindows,
    copiesWithCtrlC: isWindows,
    /** the name shown in the header and sent to a model with captured output */
    label: (meta: TerminalMeta, profile?: TerminalProfile) =>
      isWindows ? (profile?.name ?? shellName(meta)) : meta.shell,
  };
}
