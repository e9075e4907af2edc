import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { PermissionRequest } from "../../../contract";
import { pendingPermissions } from "../../context";

/** The permission requests of one chat, by the id of their tool call, and which were answered. */
export interface ChatPermissions {
  requests: ReadonlyMap<string, PermissionRequest>;
  /** answered requests; their prompts only come back if the agent asks again */
  responded: ReadonlySet<string>;
  /** requests whose turn is over */
  restored: ReadonlySet<string>;
}

export const NO_PERMISSIONS: ChatPermissions = {
  requests: new Map(),
  responded: new Set(),
  restored: new Set(),
};

export const permissionRequestKey = ({ toolCall, requestId }: PermissionRequest): string =>
  toolCall?.id ?? requestId;

/** The requests of each chat. All views share them, so that each request gets only one answer. */
export const usePermissionStore = create<{ byChat: ReadonlyMap<string, ChatPermissions> }>()(() => ({
  byChat: new Map(),
}));

export const useHasQuestion = (chatId: string): boolean =>
  usePermissionStore(({ byChat }) => (byChat.get(chatId) ?? NO_PERMISSIONS).requests.size > 0);

export const useAsksConsent = (chatId: string): boolean =>
  usePermissionStore(({ byChat }) =>
    [...(byChat.get(chatId) ?? NO_PERMISSIONS).requests.values()].some(
      ({ permissionInfo }) => permissionInfo.type !== "question",
    ),
  );

export const useOpenRequests = (): PermissionRequest[] =>
  usePermissionStore(
    useShallow(({ byChat }) => [...byChat.values()].flatMap(({ requests }) => [...requests.values()])),
  );

export const permissionsOf = (chatId: string): ChatPermissions =>
  usePermissionStore.getState().byChat.get(chatId) ?? NO_PERMISSIONS;

function changePermissions(
  chatId: string,
  change: (permissions: ChatPermissions) => Partial<ChatPermissions>,
): void {
  const permissions = permissionsOf(chatId);
  const changed = { ...permissions, ...change(permissions) };
  usePermissionStore.setState(({ byChat }) => ({ byChat: new Map(byChat).set(chatId, changed) }));
}

const without = <Key>(keys: ReadonlySet<Key>, key: Key): ReadonlySet<Key> =>
  keys.has(key) ? new Set([...keys].filter((other) => other !== key)) : keys;

export function holdRequest(request: PermissionRequest, { isRestored = false, asksAgain = true } = {}): void {
  const key = permissionRequestKey(request);
  pendingPermissions.add(request.chatId, key, request.permissionInfo.type === "question");
  changePermissions(request.chatId, ({ requests, responded, restored }) => ({
    requests: new Map(requests).set(key, request),
    responded: asksAgain ? without(responded, key) : responded,
    restored: isRestored ? new Set(restored).add(key) : without(restored, key),
  }));
}

/** Marks a request as answered, by the user or by the host. */
export function settleRequest(chatId: string, key: string): void {
  pendingPermissions.remove(chatId, key);
  changePermissions(chatId, ({ requests, responded, restored }) => ({
    requests: new Map([...requests].filter(([other]) => other !== key)),
    responded: new Set(responded).add(key),
    restored: without(restored, key),
  }));
}

/** Removes the given requests of a chat, by default all. Which ones were answered stays known. */
export function dropRequests(chatId: string, keys = [...permissionsOf(chatId).requests.keys()]): void {
  if (keys.length === 0) return;
  for (const key of keys) pendingPermissions.remove(chatId, key);
  changePermissions(chatId, ({ requests, restored }) => ({
    requests: new Map([...requests].filter(([key]) => !keys.includes(key))),
    restored: new Set([...restored].filter((key) => !keys.includes(key))),
  }));
}
