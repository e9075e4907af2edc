import type { KeyInput } from "../../../contract";
import type { Session } from "../../chromium/protocol";

const MODIFIERS = { alt: 1, control: 2, meta: 4, shift: 8 } as const;
const COMMAND = process.platform === "darwin" ? MODIFIERS.meta : MODIFIERS.control;

export type Key = Omit<KeyInput, "type" | "isDown">;

export const sendKey = (session: Session, isDown: boolean, key: Key): Promise<void> =>
  session.send("Input.dispatchKeyEvent", {
    type: isDown ? (key.text ? "keyDown" : "rawKeyDown") : "keyUp",
    key: key.key,
    code: key.code,
    windowsVirtualKeyCode: key.keyCode,
    modifiers: key.modifiers,
    ...(isDown && { text: key.text, commands: key.commands }),
  });

export async function pressKey(session: Session, key: Key): Promise<void> {
  await Promise.all([sendKey(session, true, key), sendKey(session, false, key)]);
}

const EDIT_KEYS = { copy: "c", cut: "x", paste: "v", selectAll: "a" } as const;
type EditCommand = keyof typeof EDIT_KEYS;

/**
 * On a Mac, the system turns keys such as "Command+c" into commands, but not for a browser without a screen.
 * So the command is sent along with the key.
 */
const editKey = (command: EditCommand): Key => ({
  ...characterKey(EDIT_KEYS[command]),
  text: undefined,
  modifiers: COMMAND,
  commands: [command],
});

export const pressEditKey = (session: Session, command: EditCommand): Promise<void> =>
  pressKey(session, editKey(command));

export function characterKey(character: string): Key {
  const upper = character.toUpperCase();
  const code = /^[a-z]$/i.test(character)
    ? `Key${upper}`
    : /^\d$/.test(character)
      ? `Digit${character}`
      : character === " "
        ? "Space"
        : "";
  return { key: character, code, keyCode: code ? upper.charCodeAt(0) : 0, modifiers: 0, text: character };
}

const NAMED_KEYS: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
};
const MODIFIER_NAMES: Record<string, number | undefined> = {
  ...MODIFIERS,
  ctrl: MODIFIERS.control,
  cmd: MODIFIERS.meta,
};

/**
 * Returns the key for a text such as "Enter", "a" or "Control+Shift+ArrowLeft", or undefined if there is no
 * such key. "Control+a" and "Meta+a" both select everything on every system, since agents don't know which
 * system the page runs on.
 */
export function readKey(text: string): Key | undefined {
  const held = text.split(/\+(?=.)/);
  const written = held.pop() ?? "";
  const bits = held.map((name) => MODIFIER_NAMES[name.toLowerCase()]);
  if (bits.includes(undefined)) return undefined;
  const modifiers = bits.reduce<number>((all, bit = 0) => all | bit, 0);
  const command = (Object.keys(EDIT_KEYS) as EditCommand[]).find(
    (one) => EDIT_KEYS[one] === written.toLowerCase(),
  );
  if (command && (modifiers === MODIFIERS.control || modifiers === MODIFIERS.meta))
    // The keys for copying, cutting and pasting keep the given modifier: "Control+c" ends a program in a web
    // page's terminal, also on a Mac.
    return command === "selectAll" ? editKey(command) : { ...editKey(command), modifiers };
  const key = plainKey(written);
  const writes = (modifiers & ~MODIFIERS.shift) === 0;
  return key && { ...key, modifiers, text: writes ? key.text : undefined };
}

function plainKey(written: string): Key | undefined {
  if ([...written].length === 1) return characterKey(written);
  if (written.toLowerCase() === "space") return characterKey(" ");
  const key = Object.keys(NAMED_KEYS).find((name) => name.toLowerCase() === written.toLowerCase());
  if (!key) return undefined;
  return { key, code: key, keyCode: NAMED_KEYS[key], modifiers: 0, text: key === "Enter" ? "\r" : undefined };
}
