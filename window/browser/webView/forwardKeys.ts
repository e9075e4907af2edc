import { isMac, isPressed } from "../../keyboard";
import { modifiersOf } from "./forwardPointer";
import type { RemoteWebView } from "./RemoteWebView";

/**
 * On a Mac, the system turns these keys into editing commands. It doesn't do so for the host's browser, which
 * has no screen, so the window sends the commands.
 */
const MAC_COMMANDS: Record<string, string | undefined> = {
  "Meta+a": "selectAll",
  "Meta+z": "undo",
  "Meta+ArrowLeft": "moveToBeginningOfLine",
  "Meta+ArrowRight": "moveToEndOfLine",
  "Meta+ArrowUp": "moveToBeginningOfDocument",
  "Meta+ArrowDown": "moveToEndOfDocument",
  "Meta+Backspace": "deleteToBeginningOfLine",
  "Alt+ArrowLeft": "moveWordLeft",
  "Alt+ArrowRight": "moveWordRight",
  "Alt+Backspace": "deleteWordBackward",
};

function macCommandsOf({ metaKey, altKey, shiftKey, key }: KeyboardEvent): string[] | undefined {
  const held = metaKey ? "Meta" : altKey ? "Alt" : "";
  const command = MAC_COMMANDS[`${held}+${key.length === 1 ? key.toLowerCase() : key}`];
  if (!command || !shiftKey) return command ? [command] : undefined;
  return [
    command === "undo" ? "redo" : command.startsWith("move") ? `${command}AndModifySelection` : command,
  ];
}

/** Whether an input method handles the key. */
const isComposing = (event: KeyboardEvent) =>
  event.isComposing || event.keyCode === 229 || event.key === "Dead";

/** Sends the page what the user types. A hidden `field` has the focus and receives the keys. */
export function forwardKeys(field: HTMLTextAreaElement, view: RemoteWebView, signal: AbortSignal): void {
  const listen = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => field.addEventListener(type, listener, { signal });

  function sendKey(event: KeyboardEvent, isDown: boolean): void {
    const { key, code, keyCode, ctrlKey, metaKey, altKey } = event;
    const isShortcut = (ctrlKey || metaKey || (altKey && !isMac())) && !event.getModifierState("AltGraph");
    const text = isShortcut ? undefined : key === "Enter" ? "\r" : [...key].length === 1 ? key : undefined;
    const commands = isMac() ? macCommandsOf(event) : undefined;
    view.send({ type: "key", isDown, key, code, keyCode, modifiers: modifiersOf(event), text, commands });
  }

  listen("keydown", (event) => {
    // Shortcuts of the window and the tab were handled before.
    if (event.defaultPrevented || isComposing(event)) return;
    const isCommand = (letter: string) =>
      isPressed(event, `Mod+${letter}`) || isPressed(event, `Mod+Shift+${letter}`);
    // Pasting is left to the paste event that follows, because only that may read the clipboard.
    if (isCommand("V") || (event.shiftKey && event.key === "Insert")) return;
    event.preventDefault();
    event.stopPropagation();
    if (isCommand("C")) view.send({ type: "copy" });
    else if (isCommand("X")) view.send({ type: "cut" });
    else sendKey(event, true);
  });
  listen("keyup", (event) => isComposing(event) || sendKey(event, false));
  listen("paste", (event) => {
    event.preventDefault();
    const text = event.clipboardData?.getData("text/plain");
    if (text) view.send({ type: "paste", text });
  });

  function insert(text: string): void {
    view.send({ type: text ? "insert" : "compose", text });
    field.value = "";
  }
  listen("compositionupdate", ({ data }) => view.send({ type: "compose", text: data }));
  listen("compositionend", ({ data }) => insert(data));
  // Text that arrives without a key press, such as from an emoji picker or dictation.
  listen("input", (event) => (event as InputEvent).isComposing || (field.value && insert(field.value)));
}
