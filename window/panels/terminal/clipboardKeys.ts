import type { Terminal } from "@xterm/xterm";
import { LogCategory, logger } from "../../core";
import { isPressed } from "../../keyboard";
import { copyText } from "../../kit";

export function copyOutput(text: string): void {
  if (text)
    copyText(text).catch((error) =>
      logger.error(LogCategory.RENDERER, "[TERMINAL] Clipboard write failed: {}", error),
    );
}

/** Takes the keys for copying and pasting. All other keys go to the program in the terminal. */
export function takeClipboardKeys(terminal: Terminal, copiesWithCtrlC: boolean): void {
  terminal.attachCustomKeyEventHandler((event) => {
    // As Windows' own terminals do, Ctrl+C copies what is selected. Without a selection, it stops the program.
    const isCopy = copiesWithCtrlC && terminal.hasSelection() && isPressed(event, "Ctrl+C");
    if (isCopy || isPressed(event, "Mod+Shift+C")) {
      event.preventDefault();
      if (event.type === "keydown") copyOutput(terminal.getSelection());
      if (isCopy) terminal.clearSelection();
      return false;
    }
    // The keys for pasting are ignored here, because the browser then sends a paste event.
    return !isPressed(event, "Mod+V") && !isPressed(event, "Mod+Shift+V");
  });
}
