import { isMac } from "./platform";

/** A layout without Latin letters has no "w"; there a shortcut is the key that has it elsewhere. */
let hasLatinLetters = true;

/** Vowel signs and digits of another script count too. */
const isForeign = (key: string) => /^[^\p{Script=Latin}\p{Script=Common}\p{Script=Inherited}]+$/u.test(key);

/** Signs where only a layout with Latin letters has them, like the French one. */
const MOVED_SIGNS = /^(Key[A-Z][.,]|Comma[;.]|Period[:/])$/;

/** Learns from each key that is typed which layout the user has now. */
export function noteLayout({ key, code }: KeyboardEvent): void {
  // Hebrew has no letter there, and no Latin layout has this sign there.
  if (isForeign(key) || (code === "KeyW" && key === "'")) hasLatinLetters = false;
  else if (/^Key[A-Z]\p{Script=Latin}$/u.test(code + key) || MOVED_SIGNS.test(code + key))
    hasLatinLetters = true;
}

const PLACES: Record<string, string | undefined> = { Comma: ",", Period: ".", Slash: "/" };

/** The character that a shortcut is named by, whatever Shift and Caps Lock make of it. */
function characterOf({ key, code }: KeyboardEvent): string {
  const isUnknown = key === "Process" || key === "Unidentified";
  const atPlace = code?.match(/^Key([A-Z])$/)?.[1].toLowerCase() ?? PLACES[code];
  if (atPlace && (!hasLatinLetters || isUnknown)) return atPlace;
  return key === "?" ? "/" : key.toLowerCase();
}

/** These need AltGr on many keyboards, or Shift changes them: they are meant by their place. */
const isPlace = (key: string) => /^(Backquote|Backslash|Digit\d)$/.test(key);

/** A British keyboard has this sign elsewhere. */
const isBackslash = ({ code, key }: KeyboardEvent) => code === "IntlBackslash" && /^[\\|]$/.test(key);

/** Keys that are held by themselves, on the right side only. */
const HELD_KEYS: Record<string, string | undefined> = { "Right Ctrl": "Control", "Right Alt": "Alt" };

/**
 * Whether exactly these keys are held, like "Mod+Shift+E". Mod is Cmd on a Mac and Ctrl elsewhere. A sign that
 * the user's layout has only with Shift may be pressed with it.
 */
export function isPressed(event: KeyboardEvent, keys: string): boolean {
  // With the Win or Cmd key it may be the system-wide shortcut.
  if (HELD_KEYS[keys]) return event.key === HELD_KEYS[keys] && event.location === 2 && !event.metaKey;
  const held = keys.split("+");
  const key = held.pop() as string;
  const holds = (name: string) => held.includes(name);
  const mac = isMac();
  if (event.altKey !== holds("Alt")) return false;
  if (event.ctrlKey !== (holds("Ctrl") || (!mac && holds("Mod")))) return false;
  if (event.metaKey !== (mac && holds("Mod"))) return false;
  if (isPlace(key))
    return (
      event.shiftKey === holds("Shift") && (event.code === key || (key === "Backslash" && isBackslash(event)))
    );
  const needsShift = hasLatinLetters && event.shiftKey && /^[.,/]$/.test(event.key);
  return characterOf(event) === key.toLowerCase() && (needsShift || event.shiftKey === holds("Shift"));
}
