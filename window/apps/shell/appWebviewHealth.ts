/**
 * Sets the times for watching an app's page and decides, without touching timers or the DOM, when
 * to load it again. A load ends in a paint, which starts heartbeats, or in a failure, which
 * schedules a probe; a good probe loads the page again, and a bad one lengthens the wait. The
 * caller feeds in events and carries out the returned commands, so the flags here must match what
 * it has running.
 */
export const APP_WEBVIEW_HEALTH_CONFIG = {
  baseDelayMs: 300,
  capDelayMs: 15_000,
  /** an outage this long is shown as degraded */
  degradeAfterMs: 20_000,
  hangGraceMs: 30_000,
  loadTimeoutMs: 25_000,
  heartbeatMs: 25_000,
  heartbeatConfirmMs: 3000,
  heartbeatStrikes: 2,
};

export type AppWebviewPhase = "loading" | "ready" | "degraded" | "reconnecting";

export type HealthCommand =
  | { kind: "navigate" | "cancelProbe" | "cancelHeartbeat" | "cancelLoadWatchdog" | "cancelHangTimer" }
  | { kind: "scheduleProbe" | "scheduleHeartbeat" | "armLoadWatchdog" | "armHangTimer"; delayMs: number }
  | { kind: "phase"; phase: AppWebviewPhase };

/**
 * Decides when to reload an app's page, and what to show meanwhile. It has no timers or frames of its own: each event
 * returns commands, which the caller must run in order.
 */
export class AppWebviewHealth {
  private phase: AppWebviewPhase = "loading";
  /**
   * Set by the first failure and kept through every retry until the page paints, so the whole
   * outage is measured.
   */
  private downSince: number | null = null;
  /**
   * Never reset: a page that was once visible is "reconnecting" after a failure, while one that
   * never was stays "loading".
   */
  private painted = false;
  private attempts = 0;
  /**
   * True from a navigation until it paints or fails. Probe and heartbeat results that arrive in
   * between are ignored.
   */
  private navigating = false;
  private heartbeatFailures = 0;
  /**
   * Keeps a repeated paint from starting a second chain of heartbeats.
   */
  private heartbeatScheduled = false;

  constructor(
    private readonly cfg: typeof APP_WEBVIEW_HEALTH_CONFIG,
    private readonly now: () => number,
    private readonly rand: () => number,
  ) {}

  onStart(): HealthCommand[] {
    return this.goNavigate();
  }

  onPainted(): HealthCommand[] {
    this.painted = true;
    this.downSince = null;
    this.navigating = false;
    this.attempts = this.heartbeatFailures = 0;
    return [
      { kind: "cancelProbe" },
      { kind: "cancelLoadWatchdog" },
      ...this.toPhase("ready"),
      ...(this.heartbeatScheduled ? [] : [this.scheduleHb()]),
    ];
  }

  /**
   * A single miss is only checked again after the shorter `heartbeatConfirmMs`. The second miss in
   * a row makes the page count as down, and a success in between resets the count.
   */
  onHeartbeat(ok: boolean): HealthCommand[] {
    if (this.phase !== "ready" || this.navigating) return [];
    this.heartbeatFailures = ok ? 0 : this.heartbeatFailures + 1;
    if (this.heartbeatFailures >= this.cfg.heartbeatStrikes) return this.beDown();
    return [ok ? this.scheduleHb() : this.scheduleHb(this.cfg.heartbeatConfirmMs)];
  }

  onLoadFailed(): HealthCommand[] {
    return this.beDown();
  }

  onLoadTimeout(): HealthCommand[] {
    // A watchdog that fires after the load has ended says nothing about the page.
    return this.navigating ? this.beDown() : [];
  }

  onHealth(ok: boolean): HealthCommand[] {
    if (this.phase === "ready" || this.navigating) return [];
    return ok ? this.goNavigate() : this.beDown();
  }

  onUnresponsive(): HealthCommand[] {
    return [{ kind: "armHangTimer", delayMs: this.cfg.hangGraceMs }];
  }

  onResponsive(): HealthCommand[] {
    return [{ kind: "cancelHangTimer" }];
  }

  /** A page that hangs is reloaded, but doesn't count as an outage, so the phase stays. */
  onHangConfirmed(): HealthCommand[] {
    // The heartbeat is cancelled first so that `onPainted` can schedule a fresh one for the new
    // page.
    return [this.cancelHb(), ...this.goNavigate()];
  }

  /**
   * With `rand` from 0 up to 1, the default wait is between 12.5 and 37.5 seconds.
   */
  private scheduleHb(delayMs = Math.floor(this.cfg.heartbeatMs * (0.5 + this.rand()))): HealthCommand {
    this.heartbeatScheduled = true;
    return { kind: "scheduleHeartbeat", delayMs };
  }

  private cancelHb(): HealthCommand {
    this.heartbeatScheduled = false;
    return { kind: "cancelHeartbeat" };
  }

  private toPhase(phase: AppWebviewPhase): HealthCommand[] {
    if (phase === this.phase) return [];
    this.phase = phase;
    return [{ kind: "phase", phase }];
  }

  private goNavigate(): HealthCommand[] {
    this.navigating = true;
    return [
      { kind: "cancelProbe" },
      { kind: "navigate" },
      { kind: "armLoadWatchdog", delayMs: this.cfg.loadTimeoutMs },
    ];
  }

  /**
   * The wait doubles with each failure, and its upper half is random. The first failure gives 600
   * ms, so the probe comes after 300 to 600 ms; from the sixth on, the cap of 15 s gives 7.5 to 15
   * s.
   */
  private beDown(): HealthCommand[] {
    const { degradeAfterMs, capDelayMs, baseDelayMs } = this.cfg;
    this.navigating = false;
    this.heartbeatFailures = 0;
    this.attempts++;
    this.downSince ??= this.now();
    const isDegraded = this.now() - this.downSince >= degradeAfterMs;
    const half = Math.min(capDelayMs, baseDelayMs * 2 ** Math.min(this.attempts, 20)) / 2;
    return [
      { kind: "cancelLoadWatchdog" },
      this.cancelHb(),
      ...this.toPhase(isDegraded ? "degraded" : this.painted ? "reconnecting" : "loading"),
      { kind: "scheduleProbe", delayMs: Math.floor(half + this.rand() * half) },
    ];
  }
}
