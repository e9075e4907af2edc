/*
 * Carries out the host's requests on the window's web pages. A request names a method and a tab,
 * is run on that tab's view or on the active one, and is answered under its own `requestId` with a
 * result or an error text. The list of tabs comes from the function given at installation, and the
 * views come from the registry.
 */
import type { BrowserBridgeRequest } from "../../contract";
import { hear } from "../bridge";
import { browserBridgeCommands } from "./browserBridgeCommands";
import { webviewRegistry } from "./webviewRegistry";

interface ListedTab {
  id: string;
  type: string;
  sourceChatId?: string;
  createdAt: number;
}

/**
 * Gives no tabs until `installBrowserBridge` replaces it, so no chat has pages before that.
 */
let listTabs: () => readonly ListedTab[] = () => [];

/** Of the tabs that have a page, returns the chat's newest, or else the active one, or else the last one registered. */
function resolveActiveTab(chatId: unknown): string | null {
  const views = [...webviewRegistry.getAll()];
  const own = listTabs()
    .filter(
      ({ id, type, sourceChatId }) =>
        chatId && type === "browser" && sourceChatId === chatId && webviewRegistry.get(id),
    )
    .toSorted((a, b) => a.createdAt - b.createdAt);
  const active = views.find(([, view]) => view === webviewRegistry.getActive());
  // Without a chat id `own` is empty. The views are in the order of registration, so the last
  // entry is the final resort, and null means that no page exists.
  return own.at(-1)?.id ?? (active ?? views.at(-1))?.[0] ?? null;
}

/**
 * The first two methods need no view and must come before the lookup, or they would fail when no
 * page is open.
 */
function run({ tabId, method, args }: BrowserBridgeRequest): unknown {
  if (method === "resolveActiveTab") return resolveActiveTab(args[0]);
  if (method === "isTabOfChat")
    return listTabs().some(({ id, sourceChatId }) => id === args[0] && sourceChatId === args[1]);
  const view = webviewRegistry.get(tabId) ?? webviewRegistry.getActive();
  if (!view) throw new Error("tab_not_found");
  // A plain lookup would also find inherited names such as "toString".
  if (!Object.hasOwn(browserBridgeCommands, method)) throw new Error(`unknown_method: ${method}`);
  return browserBridgeCommands[method](view, ...args);
}

export async function handleBrowserBridgeRequest(request: BrowserBridgeRequest): Promise<void> {
  const answer = (outcome: { result: unknown } | { error: string }) =>
    window.hostAPI.ipc.send("browser:bridge:response", { requestId: request.requestId, ...outcome });
  try {
    // Sending is inside the `try`, so if it throws for this result, the host still gets an error
    // as its answer.
    answer({ result: await run(request) });
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) });
  }
}

/** Answers the host's requests about browser tabs until the returned function is called. */
export function installBrowserBridge(tabs: typeof listTabs): () => void {
  listTabs = tabs;
  return hear("browser:bridge:request", (request) => void handleBrowserBridgeRequest(request));
}
