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

/** No pop-ups: a page in a window of its own could go anywhere. No modals: a prompt takes what is typed elsewhere. */
const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-downloads";
const ALLOWED = `fullscreen; clipboard-write; ${NO_FOCUS_UNASKED} 'none'`;
const PING_EVERY_MS = 3000;
/** The browser ends a hung process only when no frame is left in it. */
const PROCESS_END_MS = 1500;

export type ShownApp = Pick<AppRecord, "id" | "name" | "serveMode">;

type Timer = "probe" | "heartbeat" | "load" | "hang" | "frames";

/**
 * Shows an app in `place` and keeps it alive, until the returned function is called. A frame tells nothing of
 * failures, and says "load" for an error page too; so the host is asked after each load, and a hidden second frame
 * in the app's process answers pings for as long as that neither hangs nor has crashed.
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
      // With each ping, the hidden frame begins to hear the keys of a page that is new.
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
    // In a window that isn't seen the pings are too rare to go by.
    if (!pinged || document.hidden) return;
    if (++unanswered === 2) run(machine.onUnresponsive());
    pinged.contentWindow?.postMessage("ping", "*");
  }, PING_EVERY_MS);
  const hear = ({ source, data }: MessageEvent) => {
    if (!source || source !== pinged?.contentWindow) return;
    if (isRecord(data)) {
      // The app itself can send such messages at any time, so they count only while the user is in it.
      if (!place.contains(document.activeElement)) return;
      return typeof data.address === "string" ? onLink(data.address) : pressInApp(data);
    }
    unanswered = 0;
    run(machine.onResponsive());
  };
  window.addEventListener("message", hear);
  // Once the host is gone, another program could take its port, and would get what is typed into the app.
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
