import { isManualModel, LOCAL_PROVIDER } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { tryAgainLater } from "../keys/outages";
import { connectLocalServer } from "../localServer/connectLocalServer";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";

/** Connects the model server that runs on this machine, unless the user has connected one by then. */
export async function showLocalServer(): Promise<void> {
  const { port } = await window.hostAPI.probeLocalModels();
  const { providers, updateApiKeyValidationStatus, updateLocalServerConnectionState } =
    useGlobalStore.getState();
  const provider = findLocalEngineProvider(providers);
  if (!provider?.models.every(isManualModel)) return;
  if (port) return void (await connectLocalServer(`http://localhost:${port}`));
  // What is known of the connection comes from an earlier run.
  updateApiKeyValidationStatus(provider.id, { status: "idle" });
  updateLocalServerConnectionState(provider.id, { isFetching: false });
  const wasUsed = provider.apiEndpoint !== LOCAL_PROVIDER.apiEndpoint;
  if (wasUsed) tryAgainLater(provider.id, () => void showLocalServer().catch(() => {}));
}
