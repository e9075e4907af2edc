import { isLocalEndpoint } from "../../../contract";
import { useGlobalStore } from "../../core";
import { validateApiKey } from "../keys/typedKeys";
import { showLocalServer } from "./showLocalServer";

/** Model servers on this machine come and go beside Vantre, often with another model or a larger window. */
export async function lookForLocalServers(): Promise<void> {
  const own = useGlobalStore
    .getState()
    .providers.filter(
      ({ isPredefined, apiEndpoint, models }) =>
        !isPredefined && models.length > 0 && isLocalEndpoint(apiEndpoint),
    );
  await Promise.all([showLocalServer(), ...own.map(({ id }) => validateApiKey(id, false))]);
}
