// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { PermissionRequest } from "../../../contract";
import { chatStore } from "../../chat";
import { followPermissions } from "./followPermissions";
import { permissionsOf, usePermissionStore } from "./permissionStore";

/**
 * The fake host collects the listeners here, so that the tests can send events by hand.
 */
const requests = new Set<(event: unknown, request: PermissionRequest) => void>();
/**
 * The fake `on` ignores the channel, so an event sent to this set reaches the listeners of all
 * channels. The one that settles a request was registered first, and the later ones no longer find
 * it.
 */
const resolved = new Set<(event: unknown, given: { requestId: string }) => void>();
const turns = new Set<(chatId: string, was: boolean, is: boolean) => void>();
const sendPermissionResponse = vi.fn();
const getPendingPermission = vi.fn(async (): Promise<unknown> => null);
const clearPendingPermission = vi.fn(async () => {});

// Registered once for all tests, as the store also lives on between them; each test therefore uses
// chat ids of its own.
beforeAll(() => {
  Object.assign(window, {
    hostAPI: {
      onPermissionRequest: (listener: never) => requests.add(listener),
      ipc: { on: (_channel: string, listener: never) => resolved.add(listener) },
      chat: { clearPendingPermission, getPendingPermission },
      sendPermissionResponse,
    },
  });
  chatStore.setState({
    getSessionProject: () => "/project",
    getOwnedSessionProject: () => "/project",
    subscribeToGeneratingChanges: (listener) => {
      turns.add(listener);
      return () => {};
    },
  });
  followPermissions();
});
beforeEach(() => vi.clearAllMocks());

/**
 * The store files the request under `callId`, while the host's events name it by `requestId`.
 */
const ask = (chatId: string, requestId: string, callId: string) => {
  const request: PermissionRequest = {
    chatId,
    requestId,
    projectPath: "/project",
    toolCall: { id: callId, name: "Bash", args: {} },
    permissionInfo: { type: "bash", fullCommand: "ls" },
  };
  for (const listener of requests) listener({}, request);
};
const open = (chatId: string) => [...permissionsOf(chatId).requests.keys()];

it("holds a request until somebody answers it, here or elsewhere", () => {
  ask("one", "r1", "call1");
  const held = permissionsOf("one").requests;
  ask("one", "r1", "call1");
  // The same map object proves that the repeated request didn't touch the store.
  expect(permissionsOf("one").requests).toBe(held);
  ask("one", "r2", "call2");
  for (const listener of resolved) listener({}, { requestId: "r1" });
  expect(open("one")).toEqual(["call2"]);
});

it("leaves a request before whoever answers it while the page that ran its turn goes away", async () => {
  ask("left", "r5", "call5");
  ask("left", "r6", "call6");
  // The host only knows the second request, and says that its turn is over.
  getPendingPermission.mockResolvedValue({ ...permissionsOf("left").requests.get("call6"), isLive: false });
  const seen: string[][] = [];
  const stopWatching = usePermissionStore.subscribe(() => seen.push(open("left")));
  // No start of this turn was reported, so it counts as another page's turn: the requests are
  // compared with the host's instead of all being dropped.
  for (const listener of turns) listener("left", true, false);
  await vi.waitFor(() => expect(permissionsOf("left").restored).toEqual(new Set(["call6"])));
  stopWatching();
  // Looks at each change of the store, since a request that vanished for a moment would go
  // unnoticed in the final state.
  expect(seen.every((keys) => keys.includes("call6"))).toBe(true);
  expect(open("left")).toEqual(["call6"]);
});

it("denies each open request of a stopped chat once", () => {
  ask("two", "r3", "call3");
  ask("other", "r4", "call4");
  // The first stop empties the chat's requests, so the second finds none to deny.
  for (let stop = 0; stop < 2; stop++)
    window.dispatchEvent(new CustomEvent("vantre:session-aborted", { detail: { sessionId: "two" } }));
  expect(sendPermissionResponse).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ requestId: "r3", approved: false }),
  );
  expect(clearPendingPermission).toHaveBeenCalledWith("/project", "two");
  expect([open("two"), open("other")]).toEqual([[], ["call4"]]);
});
