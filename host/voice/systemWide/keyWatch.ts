/** All that the host learns of the keyboard. */
export type KeyNews =
  | { type: "start" | "stop" | "discard" }
  /** only while a shortcut is recorded */
  | { type: "progress" | "recorded"; tokens: string[] }
  | { type: "cancelled" };

const MODIFIERS = ["Ctrl", "Alt", "Shift", "Win", "Cmd"];
/** The hook can't keep a key from the program in front, so a shortcut has only keys that type nothing. */
const fitsShortcut = (key: string) => MODIFIERS.includes(key) || /^F\d+$/.test(key);
/** A key that hasn't repeated for so long isn't held any more: it was released unseen, as behind a lock screen. */
const FORGOTTEN_MS = 2000;

const ALIASES: Record<string, string> = {
  control: "ctrl",
  option: "alt",
  cmd: "win",
  command: "win",
  meta: "win",
  super: "win",
};
const plain = (key: string) => ALIASES[key.toLowerCase()] ?? key.toLowerCase();

/** Turns presses and releases of named keys into holds of the shortcut, or into a new shortcut. */
export function createKeyWatch(tell: (news: KeyNews) => void) {
  /** with the time of the last press */
  const down = new Map<string, number>();
  let shortcut: string[] = [];
  let isHolding = false;
  let recorded: string[] | null = null;

  const isOfShortcut = (key: string) => shortcut.includes(plain(key));
  function endHold(type: "stop" | "discard"): void {
    if (isHolding) tell({ type });
    isHolding = false;
  }

  function record(keys: string[], key: string): void {
    if (key === "Escape") {
      recorded = null;
      tell({ type: "cancelled" });
    } else if (fitsShortcut(key) && !keys.includes(key)) {
      const rank = (name: string) => (MODIFIERS.includes(name) ? MODIFIERS.indexOf(name) : MODIFIERS.length);
      recorded = [...keys, key].sort((a, b) => rank(a) - rank(b));
      tell({ type: "progress", tokens: recorded });
    }
  }

  return {
    setShortcut(text: string): void {
      endHold("stop");
      shortcut = [...new Set(text.split("+").map((key) => plain(key.trim())))];
    },
    setRecording(isOn: boolean): void {
      endHold("stop");
      recorded = isOn ? [] : null;
    },
    /** Whether no modifier key is held, which would turn a paste into another shortcut. */
    isIdle: () => ![...down.keys()].some((key) => MODIFIERS.includes(key) || isOfShortcut(key)),
    press(key: string): void {
      const isRepeat = down.has(key);
      const now = Date.now();
      down.set(key, now);
      if (isRepeat && fitsShortcut(key)) return;
      if (recorded) return record(recorded, key);
      if (!isOfShortcut(key)) return endHold("discard");
      for (const [other, at] of down) if (!fitsShortcut(other) && now - at > FORGOTTEN_MS) down.delete(other);
      if (down.size !== shortcut.length || ![...down.keys()].every(isOfShortcut)) return;
      isHolding = true;
      tell({ type: "start" });
    },
    release(key: string): void {
      down.delete(key);
      if (isOfShortcut(key)) endHold("stop");
      if (!recorded?.length || recorded.some((other) => down.has(other))) return;
      tell({ type: "recorded", tokens: recorded });
      recorded = null;
    },
  };
}
