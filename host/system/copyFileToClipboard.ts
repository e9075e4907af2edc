/*
 * Hands a file's location to a clipboard program and turns the outcome into an OpenResult. Windows
 * has a branch of its own, while the other systems share a loop that ends at the first program
 * that succeeds.
 */
import { pathToFileURL } from "node:url";
import { hostText, type OpenResult } from "../../contract";
import { type CommandLine, feedProgram, powershell } from "./pipeProgram";

const CLIPBOARD_PROGRAMS: CommandLine[] = [
  ["wl-copy", "--type", "text/uri-list"],
  ["xclip", "-selection", "clipboard", "-t", "text/uri-list"],
];

/** Copies the file itself to the clipboard, so that file managers can paste it. */
export async function copyFileToClipboard(path: string): Promise<OpenResult> {
  if (process.platform === "win32") {
    // The path goes in as input, not as part of the command, so PowerShell doesn't parse quotes or
    // "$" in it.
    const isCopied = await feedProgram(
      powershell("Set-Clipboard -LiteralPath ([Console]::In.ReadToEnd())"),
      path,
    );
    return isCopied ? { ok: true } : { ok: false, error: `Windows couldn't copy ${path}.` };
  }
  const programs: typeof CLIPBOARD_PROGRAMS =
    process.platform === "darwin"
      ? [
          [
            "osascript",
            "-e",
            "on run argv",
            "-e",
            "set the clipboard to POSIX file (item 1 of argv)",
            "-e",
            "end run",
            path,
          ],
        ]
      : CLIPBOARD_PROGRAMS;
  // In a URI list, each line ends with CRLF. The osascript command has the path as its argument
  // instead.
  for (const program of programs)
    if (await feedProgram(program, `${pathToFileURL(path)}\r\n`)) return { ok: true };
  return { ok: false, error: hostText("copyNeedsProgram") };
}
