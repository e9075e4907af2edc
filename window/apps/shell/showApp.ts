import { APP_PING_PATH, type AppRecord, isRecord } from "../../../contract";
import { isHostConnected, onHostLost } from "../../bridge";
import { pressInApp } from "../../keyboard";
import { probeApp } from "../parts/AppStatus";
import {
  APP_WEBVIEW_HEALTH_CONFIG,
  AppWebviewHealth,
  type AppWebviewPhase,
  type HealthCommand,
} from "./appWebviewHealth";
import { guardKeyboard, NO_FOCUS_UNASKED } from "./guardKeyboard";

/**
 * Pop-ups aren't allowed, because they could open any address. Modal dialogs aren't either, because they would receive
 * what the user types elsewhere.
 */
const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-downloads";
const ALLOWED = `fullscreen; clipboard-write; ${NO_FOCUS_UNASKED} 'none'`;
const PING_EVERY_MS = 3000;
/** How long a hung process takes to end after its frames are removed. New frames wait, or they would hang too. */
const PROCESS_END_MS = 1500;

export type ShownApp = Pick<AppRecord, "id" | "name" | "serveMode">;

type Timer = "probe" | "heartbeat" | "load" | "hang" | "frames";

/**
 * Shows an app in `place` and reloads it after failures, until the returned function is called. Frames don't report
 * errors, so the host is asked after each load. A hidden second frame in the app's process answers pings. If the
 * process hangs or crashes, the answers stop.
 */
export function showApp(
  place: HTMLElement,
  { id, name, serveMode }: ShownApp,
  url: string,
  onPhase: (phase: AppWebviewPhase | "stopped") => void,
  onLink: (address: string) => void,
): () => void {
  const machine = new AppWebviewHealth(APP_WEBVIEW_HEALTH_CONFIG, Date.now, Math.random);
  const timers = new Map<Timer, number>();
  let pinged: HTMLIFrameElement | undefined;
  let unanswered = 0;
  let isDisposed = false;
  const isServedHere = serveMode !== "url";

  const cancel = (timer: Timer) => clearTimeout(timers.get(timer));
  function after(
    timer: Timer,
    delayMs: number,
    event: () => HealthCommand[] | Promise<HealthCommand[]>,
  ): void {
    cancel(timer);
    timers.set(
      timer,
      window.setTimeout(async () => run(await event()), delayMs),
    );
  }

  function makeFrame(src: string): HTMLIFrameElement {
    const frame = Object.assign(document.createElement("iframe"), {
      src,
      title: name,
      referrerPolicy: "no-referrer",
    });
    frame.setAttribute("sandbox", SANDBOX);
    frame.allow = ALLOWED;
    return frame;
  }

  function addFrames(): HealthCommand[] {
    if (isServedHere && !isHostConnected()) return machine.onLoadFailed();
    const frame = makeFrame(url);
    frame.addEventListener("load", async () => {
      // A ping also makes the hidden frame listen to the keys that are pressed in the new page.
      pinged?.contentWindow?.postMessage("ping", "*");
      const isReady = await probeApp(id);
      if (frame.isConnected) run(isReady ? machine.onPainted() : machine.onLoadFailed());
    });
    pinged = isServedHere
      ? Object.assign(makeFrame(new URL(APP_PING_PATH, url).href), { hidden: true })
      : undefined;
    place.replaceChildren(frame, ...(pinged ? [pinged] : []));
    return [];
  }

  function navigate(): void {
    const isHung = unanswered > 1;
    unanswered = 0;
    cancel("hang");
    if (!isHung) return run(addFrames());
    pinged = undefined;
    place.replaceChildren();
    after("frames", PROCESS_END_MS, addFrames);
  }

  function run(commands: HealthCommand[]): void {
    if (isDisposed) return;
    for (const command of commands)
      switch (command.kind) {
        case "navigate":
          navigate();
          break;
        case "phase":
          onPhase(command.phase);
          break;
        case "scheduleProbe":
          after("probe", command.delayMs, async () => machine.onHealth(await probeApp(id)));
          break;
        case "scheduleHeartbeat":
          after("heartbeat", command.delayMs, async () => machine.onHeartbeat(await probeApp(id)));
          break;
        case "armLoadWatchdog":
          after("load", command.delayMs, () => machine.onLoadTimeout());
          break;
        case "armHangTimer":
          after("hang", command.delayMs, () => machine.onHangConfirmed());
          break;
        default:
          cancel(CANCELLED[command.kind]);
      }
  }

  const pinging = setInterval(() => {
    // Browsers slow down hidden windows, so missing answers mean nothing there.
    if (!pinged || document.hidden) return;
    if (++unanswered === 2) run(machine.onUnresponsive());
    pinged.contentWindow?.postMessage("ping", "*");
  }, PING_EVERY_MS);
  const hear = ({ source, data }: MessageEvent) => {
    if (!source || source !== pinged?.contentWindow) return;
    if (isRecord(data)) {
      // The app itself can send such messages at any time, so they count only while it has the focus.
      if (!place.contains(document.activeElement)) return;
      return typeof data.address === "string" ? onLink(data.address) : pressInApp(data);
    }
    unanswered = 0;
    run(machine.onResponsive());
  };
  window.addEventListener("message", hear);
  // If the host has stopped, another program could use its port and receive what the user types.
  const endWatch = onHostLost(() => {
    if (!isServedHere) return;
    pinged = undefined;
    cancel("frames");
    place.replaceChildren();
    run(machine.onLoadFailed());
  });
  run(machine.onStart());

  const end = () => {
    isDisposed = true;
    for (const timer of timers.keys()) cancel(timer);
    clearInterval(pinging);
    window.removeEventListener("message", hear);
    endWatch();
    endGuard();
    place.replaceChildren();
  };
  const endGuard = guardKeyboard(place, () => {
    end();
    onPhase("stopped");
  });
  return end;
}

const CANCELLED = {
  cancelProbe: "probe",
  cancelHeartbeat: "heartbeat",
  cancelLoadWatchdog: "load",
  cancelHangTimer: "hang",
} as const;
