import type { ChildProcess } from "node:child_process";
import { EventEmitter, once } from "node:events";
import type { HookStatus, RecordedShortcut } from "../../../contract";
import { fork } from "../../system/spawn";
import type { HelperNews, HelperOrder } from "./keyHelper";
import { createRestartLimit } from "./restartLimit";

const RECORDING_LIMIT_MS = 10_000;

interface HookListener {
  /**
   * called when the user presses ("start") or releases ("stop") the shortcut; "discard" means that another key was
   * pressed too, so the user didn't want to dictate
   */
  hold(news: "start" | "stop" | "discard"): void;
  /** called when the result of `status()` or `isListening()` has changed */
  changed(): void;
}

export type KeyboardHook = ReturnType<typeof startKeyboardHook>;

function missingDisplay({
  DISPLAY,
  WAYLAND_DISPLAY,
  XDG_SESSION_TYPE,
}: NodeJS.ProcessEnv): HookStatus["cause"] {
  if (process.platform === "darwin" || process.platform === "win32") return undefined;
  if (WAYLAND_DISPLAY || XDG_SESSION_TYPE === "wayland") return "wayland";
  return DISPLAY ? undefined : "noDisplay";
}

/**
 * The user can dictate into any program while holding down a keyboard shortcut. This notices when the shortcut is
 * pressed and released. A separate process listens to the keyboard, and is restarted if it crashes.
 */
export function startKeyboardHook(shortcut: string, listener: HookListener) {
  const answers = new EventEmitter();
  const mayRestart = createRestartLimit();
  let helper: ChildProcess | undefined;
  let status: HookStatus = {};
  let isListening = false;
  let hasListened = false;
  let recording: { progress(tokens: string[]): void; end(result: RecordedShortcut): void } | undefined;

  const order = (what: HelperOrder) => void helper?.send(what, () => {});
  const cancelRecording = () => recording?.end({ success: false, errorCode: "CANCELLED" });

  function stop(why: HookStatus = {}): void {
    cancelRecording();
    helper?.removeAllListeners("message").kill("SIGKILL");
    helper = undefined;
    isListening = false;
    status = why;
    if (answers.listenerCount("error") > 0)
      answers.emit("error", new Error("The keyboard hook has stopped."));
    listener.hold("stop");
  }

  function hear(news: HelperNews): void {
    switch (news.type) {
      case "ready":
        isListening = hasListened = true;
        order({ type: "shortcut", shortcut });
        return listener.changed();
      case "not-allowed":
        stop({ errorCode: "ACCESSIBILITY_PERMISSION_REQUIRED" });
        return listener.changed();
      case "progress":
        return recording?.progress(news.tokens);
      case "recorded":
        return recording?.end({ success: true, shortcut: news.tokens.join("+") });
      case "cancelled":
        return cancelRecording();
      case "idle":
      case "pasted":
        return void answers.emit(news.type, news);
      default:
        listener.hold(news.type);
    }
  }

  function start(): void {
    const started = fork(new URL("./keyHelper.js", import.meta.url), { stdio: "ignore", execArgv: [] });
    const died = () => {
      if (helper !== started) return;
      const isRestarted = hasListened && mayRestart();
      stop(isRestarted ? {} : { errorCode: hasListened ? "KEY_HELPER_STOPPED" : "HOOK_UNAVAILABLE" });
      if (isRestarted) start();
      listener.changed();
    };
    helper = started.on("message", hear).on("exit", died).on("error", died);
  }

  async function ask(
    type: "await-idle" | "paste",
    answer: "idle" | "pasted",
    signal?: AbortSignal,
  ): Promise<void> {
    if (!isListening) throw new Error("The keyboard hook isn't running.");
    order({ type });
    const [news] = await once(answers, answer, { signal });
    if (news.isDone === false) throw new Error("The paste keys couldn't be pressed.");
  }

  const cause = missingDisplay(process.env);
  if (cause) status = { errorCode: "HOOK_UNAVAILABLE", cause };
  else start();

  return {
    status: () => status,
    isListening: () => isListening,
    /** whether the shortcut can be used; also true while the separate process is restarting */
    works: () => hasListened && !status.errorCode,
    setShortcut(next: string): void {
      shortcut = next;
      if (isListening) order({ type: "shortcut", shortcut });
    },
    isRecording: () => recording !== undefined,
    record: (progress: (tokens: string[]) => void) =>
      new Promise<RecordedShortcut>((resolve) => {
        const end = (result: RecordedShortcut) => {
          clearTimeout(timer);
          recording = undefined;
          order({ type: "record", isOn: false });
          resolve(result);
        };
        const timer = setTimeout(end, RECORDING_LIMIT_MS, {
          success: false,
          errorCode: "RECORDING_TIMED_OUT",
        });
        recording = { progress, end };
        order({ type: "record", isOn: true });
      }),
    cancelRecording,
    whenKeysAreUp: (signal: AbortSignal) => ask("await-idle", "idle", signal),
    paste: () => ask("paste", "pasted"),
    stop,
  };
}
