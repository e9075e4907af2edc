import type { AppRuntime } from "../../../contract";
import { answers } from "../../network/socketRequests";
import type { AppProcess } from "./startProcess";

export interface AppServerNeeds {
  launch(): Promise<AppProcess>;
  /** whether the server keeps running while nobody uses it, so that it can send notifications */
  runsOn: boolean;
  changed(): void;
}

const BACKOFF_MS = [500, 1000, 2000, 4000];
const EXITS_COUNT_MS = 60_000;
const IDLE_MS = 90_000;
const PROBE_MS = 3000;

/**
 * Runs an app's server. The server is started when it's needed, restarted if it exits, and stopped when nobody uses it.
 */
export class AppServer {
  runtime: AppRuntime = "idle";
  /** the last error, if the server has failed and won't start again until the user opens the app */
  failure?: string;
  /** the start that is under way or has succeeded */
  private current?: Promise<AppProcess>;
  /** the process of `current`, which can be stopped even before it answers */
  private launched?: Promise<AppProcess>;
  private exits: number[] = [];
  private users = 0;
  private idleTimer?: NodeJS.Timeout;
  private retryTimer?: NodeJS.Timeout;

  constructor(private readonly needs: AppServerNeeds) {}

  /**
   * Called when the user opens the app. Starts the server even after a `failure`. If the server hangs, it's restarted.
   */
  async open(): Promise<void> {
    if (this.runtime === "degraded" && !(await this.isHealthy())) await this.stop();
    this.failure = undefined;
    this.exits = [];
    this.touch();
    await this.start();
  }

  /** Starts the server if it isn't running, and keeps it running until `work` has ended. */
  async use<Result>(work: (socket: string) => Promise<Result>): Promise<Result> {
    if (this.failure) throw new Error(this.failure);
    if (this.runtime === "backoff") throw new Error("The app's server is about to start again.");
    this.users++;
    try {
      return await work((await this.start()).socket);
    } finally {
      this.users--;
      this.touch();
    }
  }

  async isHealthy(): Promise<boolean> {
    const isHealthy = await this.use((socket) => answers(socket, PROBE_MS)).catch(() => false);
    if (this.runtime === "serving" || this.runtime === "degraded")
      this.become(isHealthy ? "serving" : "degraded");
    return isHealthy;
  }

  touch(): void {
    clearTimeout(this.idleTimer);
    if (this.needs.runsOn) return;
    this.idleTimer = setTimeout(() => this.users === 0 && !this.failure && this.stop(), IDLE_MS).unref();
  }

  async stop(): Promise<void> {
    const { launched } = this;
    this.current = this.launched = undefined;
    clearTimeout(this.retryTimer);
    this.become("idle");
    await launched?.then(
      (process) => process.stop(),
      () => {},
    );
  }

  private start(): Promise<AppProcess> {
    if (this.current) return this.current;
    clearTimeout(this.retryTimer);
    this.become("starting");
    this.launched = this.needs.launch();
    const start = this.launched.then((process) => process.answered.then(() => process));
    const isCurrent = () => this.current === start;
    this.current = start;
    start.then(
      async (process) => {
        if (isCurrent()) this.become("serving");
        await process.ended;
        if (isCurrent()) this.exited(process.describe(""));
      },
      ({ message }: Error) => {
        if (!isCurrent()) return;
        // All but the first line of `message` is the server's last output.
        if (this.exits.length > 0) this.exited(message.replace(/^.*/, ""));
        else this.giveUp(message);
      },
    );
    return start;
  }

  private exited(lastOutput: string): void {
    this.exits = [...this.exits.filter((time) => Date.now() - time < EXITS_COUNT_MS), Date.now()];
    const delay = BACKOFF_MS[this.exits.length - 1];
    this.current = undefined;
    if (delay === undefined) this.giveUp(`The app's server keeps exiting.${lastOutput}`);
    else {
      this.become("backoff");
      this.retryTimer = setTimeout(() => this.start(), delay);
    }
  }

  private giveUp(failure: string): void {
    this.current = undefined;
    this.failure = failure;
    this.become("failed");
  }

  private become(runtime: AppRuntime): void {
    if (runtime === this.runtime) return;
    this.runtime = runtime;
    this.needs.changed();
  }
}
