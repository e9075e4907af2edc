/**
 * What the host learns from the key presses. The user dictates while holding a shortcut. "start" is sent when they
 * press it, and "stop" when they release it. If they press another key meanwhile, they meant something else, and
 * "discard" is sent. The other kinds are sent while the user chooses a new shortcut.
 */
export type KeyNews =
  | { type: "start" | "stop" | "discard" }
  /** the keys that the user has pressed so far ("progress"), or the complete new shortcut ("recorded") */
  | { type: "progress" | "recorded"; tokens: string[] }
  | { type: "cancelled" };

const MODIFIERS = ["Ctrl", "Alt", "Shift", "Win", "Cmd"];
/**
 * The program in front also gets the keys of the shortcut. So a shortcut can only have keys that don't type anything.
 */
const fitsShortcut = (key: string) => MODIFIERS.includes(key) || /^F\d+$/.test(key);
/**
 * If the screen is locked while a letter key is held, the release of the key may not be reported. So a letter key that
 * hasn't repeated for this long counts as released.
 */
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

export function createKeyWatch(tell: (news: KeyNews) => void) {
  /** the keys that are held, each with the time of its last press or repeat */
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
    /**
     * Whether the host can press the keys for pasting now. If the user held Ctrl, for example, these keys would do
     * something else.
     */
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
