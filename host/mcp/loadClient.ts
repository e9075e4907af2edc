import { setImmediate as nextTurn } from "node:timers/promises";

/** In one piece, the protocol's library would hold the host's loop for a fifth of a second. */
const PIECES = [
  () => import("@modelcontextprotocol/sdk/server/zod-compat.js"),
  () => import("@modelcontextprotocol/sdk/shared/auth.js"),
  () => import("@modelcontextprotocol/sdk/types.js"),
  () => import("@modelcontextprotocol/sdk/validation/ajv"),
  () => import("@modelcontextprotocol/sdk/client/stdio.js"),
];

async function load() {
  for (const piece of PIECES) {
    await piece();
    await nextTurn();
  }
  return import("./client/reachServer");
}

let loading: ReturnType<typeof load> | undefined;

export function loadClient(): ReturnType<typeof load> {
  loading ??= load();
  return loading;
}
