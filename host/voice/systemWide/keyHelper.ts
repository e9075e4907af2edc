// The user can dictate into any program by holding a shortcut. This process listens for the shortcut, and pastes the
// dictated text. It tells nobody what the user types. It's separate from the host, since its keyboard library crashes
// when the display fails.
import { feedProgram } from "../../system/pipeProgram";
import { createKeyWatch, type KeyNews } from "./keyWatch";

export type HelperOrder =
  | { type: "shortcut"; shortcut: string }
  | { type: "record"; isOn: boolean }
  /** to be answered with "idle", as soon as the user holds no key that would disturb the pasting */
  | { type: "await-idle" }
  | { type: "paste" };
export type HelperNews =
  KeyNews | { type: "ready" | "not-allowed" | "idle" } | { type: "pasted"; isDone: boolean };

/** How long the paste keys are ignored after a paste, since this program also hears the keys that it presses itself. */
const OWN_KEYS_MS = 100;

const tell = (news: HelperNews) => process.send?.(news);
// `process.exit` would wait for the thread of the keyboard library.
process.on("disconnect", () => process.kill(process.pid, "SIGKILL"));

const { uIOhook, UiohookKey: Key } = await import("uiohook-napi");
const isMac = process.platform === "darwin";
const names = new Map<number, string>(
  Object.entries(Key).map(([name, code]) => [
    code,
    name.replace(/^(Ctrl|Alt|Shift|Meta)Right$/, "$1").replace("Meta", isMac ? "Cmd" : "Win"),
  ]),
);
const nameOf = (code: number) => names.get(code) ?? String(code);

const watch = createKeyWatch(tell);
let isAwaited = false;
let ownKeysUntil = 0;

function tellIfIdle(): void {
  if (!isAwaited || !watch.isIdle()) return;
  isAwaited = false;
  tell({ type: "idle" });
}

async function paste(): Promise<boolean> {
  // On Linux, many terminals don't paste with Ctrl+V, and some programs ignore key presses from this library.
  if (process.platform === "linux") return feedProgram(["xdotool", "key", "shift+Insert"], "");
  uIOhook.keyTap(Key.V, [isMac ? Key.Meta : Key.Ctrl]);
  return true;
}
const PASTE_KEYS: number[] =
  process.platform === "linux" ? [Key.Shift, Key.Insert] : [isMac ? Key.Meta : Key.Ctrl, Key.V];

uIOhook.on("keydown", ({ keycode }) => {
  const isOwn = Date.now() < ownKeysUntil && PASTE_KEYS.includes(keycode);
  if (!isOwn) watch.press(nameOf(keycode));
});
uIOhook.on("keyup", ({ keycode }) => {
  watch.release(nameOf(keycode));
  tellIfIdle();
});
process.on("message", async (order: HelperOrder) => {
  switch (order.type) {
    case "shortcut":
      return watch.setShortcut(order.shortcut);
    case "record":
      return watch.setRecording(order.isOn);
    case "await-idle":
      isAwaited = true;
      return tellIfIdle();
    case "paste":
      ownKeysUntil = Number.POSITIVE_INFINITY;
      tell({ type: "pasted", isDone: await paste() });
      ownKeysUntil = Date.now() + OWN_KEYS_MS;
  }
});

try {
  uIOhook.start();
  tell({ type: "ready" });
} catch (error) {
  if ((error as { code?: string }).code !== "UIOHOOK_ERROR_AXAPI_DISABLED") throw error;
  tell({ type: "not-allowed" });
}
