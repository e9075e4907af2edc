import type { McpRoot, McpServer } from "../../contract";
import { pause } from "../async/linkedAbort";
import type { LocalServers } from "../models/localServers";
import type { Failure, Reached } from "./client/reachServer";
import type { Offers, ServerTool } from "./client/session";
import { type FilledConfig, faultOf, fillConfig } from "./config/fillConfig";
import type { ServerEntry } from "./config/serverEntry";
import type { ServerStore } from "./config/serverStore";
import { startPlace } from "./config/startPlace";
import { reachInThread } from "./reachInThread";

const NO_OFFERS: Offers = { tools: [], resources: [], resourceTemplates: [], prompts: [] };
const LONGEST_ERROR = 300;
const PATIENCE_MS = 5000;

export interface ConnectionNeeds {
  store: ServerStore;
  neutralDir: string;
  roots(): Promise<McpRoot[]>;
  openSignIn(address: string): Promise<void>;
  localServers: LocalServers;
  changed(connection: Connection): void;
}

export const idleRecord = ({ name, scope, config, fault, state }: ServerEntry): McpServer => ({
  name,
  scope,
  config,
  // A fault in the entry is shown at once, before the user approves a server that can't start.
  error: fault,
  status: state === "on" ? "disconnected" : "disabled",
  ...NO_OFFERS,
});

/**
 * One configured MCP server and the connection to it. If the server's configuration changes, a new `Connection` is
 * made.
 */
export class Connection {
  record: McpServer;
  /** the server's tools with their schemas, which `record` lacks since Vantre's windows don't need them */
  tools: ServerTool[] = [];
  /** the configuration of the last attempt to connect, with values in place of references such as `${KEY}` */
  filled: FilledConfig;
  private session?: Reached;
  /** aborted when the connection ends; events that still come from it are then ignored */
  private life = new AbortController();
  private attempt?: Promise<void>;
  private answered = Promise.resolve();
  private ending: Promise<unknown> = Promise.resolve();
  /** whether the user asked for the current or last attempt to connect, and so sees how it ends */
  isWantedByUser = false;
  /** whether the last failure ended a working connection, and wasn't just a failed attempt to connect */
  isLost = false;
  /**
   * How many milliseconds chats may still spend on waiting for the server to connect. After each successful call, this
   * is `PATIENCE_MS` again.
   */
  private patience = PATIENCE_MS;
  /** counts how often the server's lists, such as its tools, were read */
  private lastListing = 0;
  /** The number of the newest reading that has ended. If an older reading ends later, its result is ignored. */
  private shownListing = 0;

  constructor(
    readonly entry: ServerEntry,
    private readonly needs: ConnectionNeeds,
  ) {
    this.record = idleRecord(entry);
    this.filled = this.fill();
  }

  /** Resolves when the server is connected, has failed or waits for the user to sign in. */
  settled(): Promise<void> {
    return this.answered;
  }

  /** Like `settled`, but also resolves when `run` is aborted or `patience` is used up. */
  async settledFor(run: AbortSignal): Promise<void> {
    const start = Date.now();
    await Promise.race([this.settled(), pause(this.patience, run).catch(() => {})]);
    this.patience = Math.max(0, this.patience - (Date.now() - start));
  }

  /** Connects, or joins the current attempt. A browser for signing in opens only if the user asked to connect. */
  connect({ byUser = false, anew = false } = {}): Promise<void> {
    if (this.entry.state !== "on" || (this.record.status === "ready" && !anew)) return Promise.resolve();
    this.isWantedByUser = byUser || (this.attempt !== undefined && this.isWantedByUser);
    if (this.attempt) return this.answered;
    const before = this.stop();
    const { signal } = this.life;
    this.show({ status: "connecting" });
    this.answered = new Promise((answer) => {
      this.attempt = before
        .then(() => this.start(signal, answer))
        .catch((error: Error) => {
          if (!signal.aborted) this.fail({ error: error.message });
        })
        .finally(() => {
          if (!signal.aborted) this.attempt = undefined;
          answer();
        });
    });
    return this.answered;
  }

  private fill(): FilledConfig {
    return fillConfig(this.entry, this.needs.store.secrets(this.entry));
  }

  private async start(signal: AbortSignal, answer: () => void): Promise<void> {
    const { entry, needs } = this;
    this.filled = this.fill();
    const fault = faultOf(entry, this.filled);
    if (fault) throw new Error(fault);
    const { url } = this.filled.config;
    if (this.isWantedByUser) await needs.localServers.connect(url);
    const place = await startPlace(entry, this.filled.config, needs.neutralDir);
    const reached = await reachInThread({
      ...place,
      config: await needs.localServers.check(place.config, url),
      vault: {
        read: async () => needs.store.signIn(entry),
        write: (record) => needs.store.setSignIn(entry, record),
      },
      signal,
      roots: needs.roots,
      maySignIn: async () => this.isWantedByUser,
      onSigningIn: (address) => {
        this.show({ status: "authenticating", requiresAuth: true });
        answer();
        return needs.openSignIn(address);
      },
      // After a failed refresh, the lists stay as they were. If the server is gone, `onClosed` is called.
      onListChanged: () => void (signal.aborted || this.refresh().catch(() => {})),
      onClosed: () => void (signal.aborted || (this.session && this.fail(this.session.lastWords()))),
    });
    if ("error" in reached) return void (signal.aborted || this.fail(reached));
    if (signal.aborted) return reached.close();
    this.session = reached;
    await this.refresh();
  }

  async refresh(): Promise<void> {
    const { session } = this;
    if (!session) return;
    const listing = ++this.lastListing;
    const offers = await session.list();
    if (session !== this.session || listing < this.shownListing) return;
    this.shownListing = listing;
    const { serverInfo, instructions, usesSignIn } = session;
    this.show({ status: "ready", serverInfo, instructions, requiresAuth: usesSignIn }, offers);
  }

  async request<Answer>(
    method: string,
    params: Record<string, unknown>,
    signal?: AbortSignal,
  ): Promise<Answer> {
    for (let isRepeated = false; ; isRepeated = true) {
      await this.answered;
      const { session, record } = this;
      if (!session && record.status === "error" && !isRepeated) {
        this.connect();
        continue;
      }
      if (!session)
        throw new Error(`The MCP server "${record.name}" isn't connected. ${record.error ?? ""}`.trim());
      try {
        const answer = await session.request<Answer>(method, params, signal);
        this.patience = PATIENCE_MS;
        return answer;
      } catch (error) {
        const verdict = session.judge(error);
        if (verdict === "restarted" && !isRepeated) {
          if (session === this.session) this.connect({ anew: true });
          continue;
        }
        if (typeof verdict === "object" && session === this.session) this.fail(verdict);
        const { error: failure, errorDetail } = this.record;
        throw new Error(errorDetail ?? failure ?? this.filled.maskFailure((error as Error).message));
      }
    }
  }

  tellRootsChanged(): void {
    this.session?.tellRootsChanged();
  }

  disconnect(): Promise<unknown> {
    const stopped = this.stop();
    this.show({});
    return stopped;
  }

  /** Resolves when the server's program has ended. */
  stop(): Promise<unknown> {
    this.life.abort(new Error("The server was disconnected."));
    this.life = new AbortController();
    this.ending = Promise.allSettled([this.ending, this.attempt, this.session?.close()]).then(() => {});
    this.session = this.attempt = undefined;
    return this.ending;
  }

  private fail({ error, errorDetail, authError, requiresAuth }: Failure): void {
    const mask = this.filled.maskFailure;
    const whole = mask(errorDetail ?? error);
    const short = mask(error).slice(0, LONGEST_ERROR);
    this.isLost = this.record.status === "ready";
    this.stop();
    this.show({
      status: "error",
      error: short,
      errorDetail: whole === short ? undefined : whole.slice(0, 20 * LONGEST_ERROR),
      authError: authError && short,
      requiresAuth,
    });
  }

  private show(state: Partial<McpServer>, offers = NO_OFFERS): void {
    this.tools = offers.tools;
    const tools = offers.tools.map(({ name, description }) => ({ name, description }));
    this.record = { ...idleRecord(this.entry), ...offers, tools, ...state };
    this.needs.changed(this);
  }
}
