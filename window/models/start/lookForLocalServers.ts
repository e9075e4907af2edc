import { isLocalEndpoint } from "../../../contract";
import { useGlobalStore } from "../../core";
import { validateApiKey } from "../keys/typedKeys";
import { showLocalServer } from "./showLocalServer";

/** Model servers on this machine come and go beside Vantre, often with another model or a larger window. */
export function lookForLocalServers(): void {
  showLocalServer().catch(() => {});
  for (const { id, isPredefined, apiEndpoint, models } of useGlobalStore.getState().providers)
    if (!isPredefined && models.length > 0 && isLocalEndpoint(apiEndpoint)) void validateApiKey(id, false);
}
