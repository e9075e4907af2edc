import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { getDefaultEnvironment } from "@modelcontextprotocol/sdk/client/stdio.js";
import { ReadBuffer, serializeMessage } from "@modelcontextprotocol/sdk/shared/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import type { JSONRPCMessage } from "@modelcontextprotocol/sdk/types.js";
import { hostText, type McpServerConfig } from "../../../contract";
import { startGuarded, unguard } from "../../system/processGuard";
import { signalGroup } from "../../system/signalGroup";

/**
 * The host's environment variables that an MCP server gets besides the basic ones. All others are held back, since they
 * may contain the user's keys.
 */
const PASSED_ON =
  /^((https?|all|no)_proxy|NODE_EXTRA_CA_CERTS|SSL_CERT_(FILE|DIR)|(REQUESTS|CURL)_CA_BUNDLE|LANG|TMPDIR)$/i;
const KEPT_STDERR = 4000;
const TIME_TO_EXIT_MS = 1000;
/**
 * Finds the address of a web server in a program's output. If a program prints such an address and sends no MCP message
 * within `ANSWERS_WITHIN_MS`, it's probably a web server and no local MCP server. So it's ended.
 */
const WEB_SERVER =
  /https?:\/\/(localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1?\]):\d+[^\s"']*|(?<=\b(listening|running|started|serving)\b.{0,40})\bport:? \d+/i;
const ANSWERS_WITHIN_MS = 15_000;

/** Runs an MCP server as a local program in its own process group, so that its child processes end with it. */
export class StdioTransport implements Transport {
  onclose?: Transport["onclose"];
  onerror?: Transport["onerror"];
  onmessage?: Transport["onmessage"];
  /** the last part of what the program wrote to stderr */
  lastWords = "";
  /** why the program has ended, or was ended */
  ending?: string;
  private child?: ChildProcessWithoutNullStreams;
  private exited: Promise<unknown> = Promise.resolve();
  private closing?: Promise<void>;
  private hasAnswered = false;
  private webServerTimer?: NodeJS.Timeout;

  constructor(
    private readonly config: McpServerConfig,
    private readonly cwd: string,
  ) {}

  start(): Promise<void> {
    const { command = "", args = [], env } = this.config;
    const passedOn = Object.entries(process.env).filter(([name]) => PASSED_ON.test(name));
    const child = startGuarded(command, args, {
      cwd: this.cwd,
      env: { ...getDefaultEnvironment(), ...Object.fromEntries(passedOn), ...env },
    });
    this.child = child;
    if (child.pid) this.exited = new Promise((resolve) => child.once("exit", resolve));
    const buffer = new ReadBuffer();
    child.stdout.on("data", (bytes: Buffer) => {
      this.read(buffer, bytes);
      this.noteWebServer(String(bytes));
    });
    child.stderr.setEncoding("utf8").on("data", (text: string) => {
      this.lastWords = (this.lastWords + text).slice(-KEPT_STDERR);
      this.noteWebServer(text);
    });
    child.stdin.on("error", () => {});
    child.once("exit", (code, signal) => {
      this.ending ??= signal
        ? hostText("mcpKilled", { signal })
        : hostText("mcpEnded", { code: String(code) });
      this.close();
    });
    return new Promise((resolve, reject) => {
      child.once("spawn", resolve);
      child.on("error", (error: NodeJS.ErrnoException) => {
        const missing = /\s/.test(command) ? "mcpCommandHasBlank" : "mcpCommandMissing";
        this.ending ??= error.code === "ENOENT" ? hostText(missing, { command }) : error.message;
        reject(error);
      });
    });
  }

  private noteWebServer(text: string): void {
    const [address] = (!this.hasAnswered && !this.webServerTimer && WEB_SERVER.exec(text)) || [];
    if (!address) return;
    this.webServerTimer = setTimeout(() => {
      if (this.hasAnswered) return;
      this.ending ??= hostText("mcpIsWebServer", { address });
      this.close();
    }, ANSWERS_WITHIN_MS).unref();
  }

  private read(buffer: ReadBuffer, bytes: Buffer): void {
    try {
      buffer.append(bytes);
    } catch {
      this.ending ??= hostText("mcpMessageTooLong");
      this.close();
      return;
    }
    for (;;) {
      let message: JSONRPCMessage | null;
      try {
        message = buffer.readMessage();
      } catch {
        // This line isn't a message. Many servers print a greeting or their log between the messages.
        continue;
      }
      if (!message) return;
      this.hasAnswered = true;
      this.onmessage?.(message);
    }
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.child?.stdin.write(serializeMessage(message));
  }

  close(): Promise<void> {
    this.closing ??= this.end().then(() => this.onclose?.());
    return this.closing;
  }

  private async end(): Promise<void> {
    const { child } = this;
    if (!child?.pid) return;
    const drained = new Promise((resolve) =>
      child.stderr.closed ? resolve(0) : child.stderr.once("close", resolve),
    );
    child.stdin.end();
    signalGroup(child, "SIGTERM");
    await Promise.race([Promise.all([this.exited, drained]), sleep(TIME_TO_EXIT_MS, 0, { ref: false })]);
    signalGroup(child, "SIGKILL");
    unguard(child);
  }
}
