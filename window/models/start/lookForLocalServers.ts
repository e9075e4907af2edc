import { isLocalEndpoint } from "../../../contract";
import { useGlobalStore } from "../../core";
import { validateApiKey } from "../keys/typedKeys";
import { showLocalServer } from "./showLocalServer";

/**
 * Looks for model servers on this machine. Known ones are asked again too, because they may have been
 * restarted with another model or context size.
 */
export async function lookForLocalServers(): Promise<void> {
  const own = useGlobalStore
    .getState()
    .providers.filter(
      ({ isPredefined, apiEndpoint, models }) =>
        !isPredefined && models.length > 0 && isLocalEndpoint(apiEndpoint),
    );
  await Promise.all([showLocalServer(), ...own.map(({ id }) => validateApiKey(id, false))]);
}
