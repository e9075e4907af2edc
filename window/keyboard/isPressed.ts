import { isMac } from "./platform";

/** False for layouts without Latin letters. There, shortcuts go by the position of a key. */
let hasLatinLetters = true;

/** Vowel signs and digits of another script count too. */
const isForeign = (key: string) => /^[^\p{Script=Latin}\p{Script=Common}\p{Script=Inherited}]+$/u.test(key);

/** Signs that only layouts with Latin letters, such as the French one, have at these positions. */
const MOVED_SIGNS = /^(Key[A-Z][.,]|Comma[;.]|Period[:/])$/;

/** Detects the user's current layout from each typed key. */
export function noteLayout({ key, code }: KeyboardEvent): void {
  // Hebrew has an apostrophe at this position, where no Latin layout has one.
  if (isForeign(key) || (code === "KeyW" && key === "'")) hasLatinLetters = false;
  else if (/^Key[A-Z]\p{Script=Latin}$/u.test(code + key) || MOVED_SIGNS.test(code + key))
    hasLatinLetters = true;
}

const PLACES: Record<string, string | undefined> = { Comma: ",", Period: ".", Slash: "/" };

/** The character of the key without Shift and Caps Lock. */
function characterOf({ key, code }: KeyboardEvent): string {
  const isUnknown = key === "Process" || key === "Unidentified";
  const atPlace = code?.match(/^Key([A-Z])$/)?.[1].toLowerCase() ?? PLACES[code];
  if (atPlace && (!hasLatinLetters || isUnknown)) return atPlace;
  return key === "?" ? "/" : key.toLowerCase();
}

/** These keys go by their position, because their characters often need AltGr or change with Shift. */
const isPlace = (key: string) => /^(Backquote|Backslash|Digit\d)$/.test(key);

/** British keyboards have the backslash at another position. */
const isBackslash = ({ code, key }: KeyboardEvent) => code === "IntlBackslash" && /^[\\|]$/.test(key);

/** Keys that are held alone, and only on the right side. */
const HELD_KEYS: Record<string, string | undefined> = { "Right Ctrl": "Control", "Right Alt": "Alt" };

/**
 * Whether exactly these keys are held, like "Mod+Shift+E". Mod is Cmd on a Mac and Ctrl elsewhere. A sign that
 * the user's layout has only with Shift may be pressed with it.
 */
export function isPressed(event: KeyboardEvent, keys: string): boolean {
  // With the Win or Cmd key it could be the shortcut for system-wide dictation.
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
