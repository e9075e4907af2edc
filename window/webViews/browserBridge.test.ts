// @vitest-environment happy-dom
import { beforeAll, expect, it, vi } from "vitest";
import { handleBrowserBridgeRequest, installBrowserBridge } from "./browserBridge";
import { type WebView, webviewRegistry } from "./webviewRegistry";

/**
 * Stands in for the channel to the host, so the answers can be read from its calls.
 */
const send = vi.fn();
let activeTab = "chat";

/**
 * The handler has sent its answer by the time it resolves, so the last call belongs to this
 * request. Its second argument holds either a result or an error.
 */
async function ask(tabId: string, method: string, ...args: unknown[]) {
  await handleBrowserBridgeRequest({ tabId, method, args, requestId: "1" });
  const { result, error } = send.mock.lastCall?.[1] ?? {};
  return error ?? result;
}

beforeAll(() => {
  vi.stubGlobal("hostAPI", { ipc: { send } });
  // The chat owns three tabs, created at 1, 0 and 3. The newest of them gets no view below and
  // must be passed over, which leaves "newer" although "older" comes after it in the list.
  const tabs = ["newer", "older", "unmounted", "free", "last"].map((id, index) => ({
    id,
    type: "browser",
    sourceChatId: index < 3 ? "chat" : undefined,
    createdAt: id === "older" ? 0 : index + 1,
  }));
  installBrowserBridge(() => tabs);
  webviewRegistry.setActiveTabIdProvider(() => activeTab);
  // The part after "#" is the code that the load fails with. Without one it succeeds.
  const loadURL = async (url: string) => {
    const code = url.split("#")[1];
    if (code) throw Object.assign(new Error(), { code });
  };
  for (const { id } of tabs)
    if (id !== "unmounted") webviewRegistry.register(id, { getURL: () => id, loadURL } as WebView);
});

it("finds the chat's newest page, else the active one, else the last", async () => {
  // At first the active tab is "chat", which has no view, so there's no active page to fall back
  // on.
  expect(await ask("", "resolveActiveTab", "other")).toBe("last");
  expect(await ask("gone", "getURL")).toBe("tab_not_found");
  // With an active page, the chat's own page still comes first, but an unknown tab id now leads to
  // the active one.
  activeTab = "free";
  expect(await ask("", "resolveActiveTab", "chat")).toBe("newer");
  expect(await ask("", "resolveActiveTab")).toBe("free");
  expect(await ask("gone", "getURL")).toBe("free");
  expect(await ask("free", "toString")).toBe("unknown_method: toString");
});

// An aborted load counts as done, any other code is passed on, and a leading space is enough for a
// refusal.
it.each([
  ["about:blank", true],
  ["vantre-file://local/a.html", true],
  ["http://a.test/#ERR_ABORTED", true],
  ["http://a.test/#ERR_FAILED", "NAVIGATION_FAILED: ERR_FAILED"],
  [" http://a.test/", expect.stringContaining("SCHEME_REJECTED")],
  ["javascript:alert(1)", expect.stringContaining("SCHEME_REJECTED")],
])("answers a load of %s", async (url, answer) => {
  expect(await ask("free", "loadURL", url)).toEqual(answer);
});
