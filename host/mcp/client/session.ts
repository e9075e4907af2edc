import { pathToFileURL } from "node:url";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { SseError } from "@modelcontextprotocol/sdk/client/sse.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { ErrorCode, ListRootsRequestSchema, ResultSchema } from "@modelcontextprotocol/sdk/types.js";
import { hostText, isRecord, type McpRoot, type McpServer, type McpTool } from "../../../contract";

/** The longest that a server may take to start: `npx` may have to download it first. */
const START_MS = 60_000;
/** The longest that a call may take. Each report of progress restarts this time. */
const CALL_MS = 10 * 60_000;
const PING_MS = 5000;
const MOST_PAGES = 100;
const SHORTEST_PAUSE_MS = 100;
const LONGEST_PAUSE_MS = 60_000;
/**
 * If a server reports changed tools or prompts this soon after they were listed, the listing itself may have caused the
 * report.
 */
const CALM_MS = 1000;

export interface ServerTool extends McpTool {
  inputSchema?: unknown;
}

export interface Offers extends Pick<McpServer, "resources" | "resourceTemplates" | "prompts"> {
  tools: ServerTool[];
}

/** A connection to one MCP server, which offers tools, prompts and other resources to the agent. */
export interface Session extends Pick<McpServer, "serverInfo" | "instructions"> {
  list(): Promise<Offers>;
  /** `method` is `tools/call`, `resources/read` or `prompts/get` */
  request<Answer>(method: string, params: Record<string, unknown>, signal?: AbortSignal): Promise<Answer>;
  tellRootsChanged(): void;
  close(): Promise<void>;
}

export interface SessionEvents {
  roots(): Promise<McpRoot[]>;
  onListChanged(): void;
  /** called when the session has ended, also after `close` */
  onClosed(): void;
}

const text = (value: unknown) => (typeof value === "string" ? value : undefined);

/**
 * A server reports when its list of tools or prompts has changed. The host then reads the lists again. Some servers
 * send a new report whenever their lists are read, so this would never end. If a report comes soon after a reading,
 * it's therefore passed on with a delay, which grows each time.
 */
function paceAnnouncements(tell: () => void) {
  let timer: NodeJS.Timeout | undefined;
  let pause = 0;
  let lastReading = 0;
  const wasRead = () => {
    lastReading = Date.now();
  };
  return {
    wasRead,
    announce() {
      if (timer) return;
      const isCalm = Date.now() - lastReading > pause + CALM_MS;
      pause = isCalm ? 0 : Math.min(Math.max(2 * pause, SHORTEST_PAUSE_MS), LONGEST_PAUSE_MS);
      timer = setTimeout(() => {
        timer = undefined;
        wasRead();
        tell();
      }, pause).unref();
    },
  };
}

/** Connects to a server. Its responses aren't validated, since one faulty tool would make the whole list fail. */
export async function openSession(
  transport: Transport,
  events: SessionEvents,
  signal?: AbortSignal,
): Promise<Session> {
  const client = new Client(
    { name: "vantre", version: "1" },
    { capabilities: { roots: { listChanged: true } } },
  );
  client.setRequestHandler(ListRootsRequestSchema, async () => ({
    roots: (await events.roots()).map(({ path, name }) => ({ uri: pathToFileURL(path).href, name })),
  }));
  const lists = paceAnnouncements(events.onListChanged);
  client.fallbackNotificationHandler = async ({ method }) => {
    if (method.endsWith("/list_changed")) lists.announce();
  };
  const limit = AbortSignal.timeout(START_MS);
  const giveUp = Promise.race(
    [limit, signal].map(
      (one) => new Promise((resolve) => one?.addEventListener("abort", resolve, { once: true })),
    ),
  ).then(() => Promise.reject(limit.aborted ? new Error(hostText("mcpSilent")) : signal?.reason));
  try {
    signal?.throwIfAborted();
    // The library's own limit is longer, so that the user gets the clearer message of `giveUp`.
    await Promise.race([client.connect(transport, { timeout: 2 * START_MS }), giveUp]);
  } catch (error) {
    giveUp.catch(() => {});
    await transport.close();
    throw error;
  }
  client.onclose = events.onClosed;
  client.onerror = (error) => {
    // A lost event stream ends the session. The library would reconnect, but the server no longer knows the session.
    if (error instanceof SseError) client.close();
    // The library reports this error when it has given up reconnecting a lost stream. A ping then shows whether the
    // server itself is gone.
    if (error.message.startsWith("Maximum reconnection attempts"))
      client.ping({ timeout: PING_MS }).catch(({ code }) => {
        // A server that doesn't know the ping method is still there.
        if (code !== ErrorCode.MethodNotFound) return client.close();
      });
  };

  async function listAll(method: string, field: string): Promise<(Record<string, unknown> & McpTool)[]> {
    const items: unknown[] = [];
    let cursor: string | undefined;
    for (let page = 0; page < MOST_PAGES; page++) {
      const answer = await client.request({ method, params: cursor ? { cursor } : {} }, ResultSchema);
      items.push(...[answer[field] ?? []].flat());
      cursor = text(answer.nextCursor);
      if (!cursor) break;
    }
    return items
      .filter(isRecord)
      .flatMap((item) =>
        text(item.name) ? { ...item, name: item.name as string, description: text(item.description) } : [],
      );
  }

  const { name = "", version = "" } = client.getServerVersion() ?? {};
  return {
    serverInfo: { name, version },
    instructions: client.getInstructions(),
    async list() {
      const has = client.getServerCapabilities() ?? {};
      const [tools, resources, templates, prompts] = await Promise.all([
        has.tools ? listAll("tools/list", "tools") : [],
        has.resources ? listAll("resources/list", "resources").catch(() => []) : [],
        has.resources ? listAll("resources/templates/list", "resourceTemplates").catch(() => []) : [],
        has.prompts ? listAll("prompts/list", "prompts").catch(() => []) : [],
      ]).finally(lists.wasRead);
      return {
        tools: tools
          .filter(({ execution }) => !isRecord(execution) || execution.taskSupport !== "required")
          .map(({ name, description, inputSchema }) => ({ name, description, inputSchema })),
        resources: resources.map(({ name, description, uri }) => ({ name, description, uri: String(uri) })),
        resourceTemplates: templates.map(({ name, uriTemplate }) => ({
          name,
          uriTemplate: String(uriTemplate),
        })),
        prompts: prompts.map(({ name, description, arguments: declared }) => ({
          name,
          description,
          arguments: [declared]
            .flat()
            .filter(isRecord)
            .map((one) => ({ name: String(one.name), required: one.required === true })),
        })),
      };
    },
    request: <Answer>(method: string, params: Record<string, unknown>, signal?: AbortSignal) =>
      client.request({ method, params }, ResultSchema, {
        signal,
        timeout: CALL_MS,
        resetTimeoutOnProgress: true,
        onprogress: () => {},
      }) as Promise<Answer>,
    tellRootsChanged: () => void client.sendRootsListChanged().catch(() => {}),
    close: () => transport.close(),
  };
}
