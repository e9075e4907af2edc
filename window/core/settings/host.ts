import type { Answer, RequestChannel, Requests } from "../../../contract";

type StoreApi = Window["storeAPI"];

/** The host's settings store, or undefined in a window without a bridge. */
export const getStoreApi = (): StoreApi | undefined => globalThis.window?.storeAPI;

/** Calls the host on one of the general channels. */
export function invokeIpc<C extends RequestChannel>(
  channel: C,
  ...args: Parameters<Requests[C]>
): Promise<Awaited<Answer<C>>> {
  const ipc = globalThis.window?.hostAPI?.ipc;
  return ipc ? ipc.invoke(channel, ...args) : Promise.reject(new Error("ipc-not-available"));
}

/** The settings as they were when the window loaded. */
export const initialSettings = (): Partial<Window["hostAPI"]["initialStoreState"]> =>
  globalThis.window?.hostAPI?.initialStoreState ?? {};

export const isDevInstance = (): boolean => initialSettings().isDevInstance === true;
