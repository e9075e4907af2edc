/**
 * The user's providers and models, which `useGlobalStore` holds. `discovery/` asks the host for a server's
 * models, `keys/` checks whether a key works, and `localServer/` connects a model server on the user's
 * machine. Only the newest check of a provider may set its state. `keys/verdict.ts` alone decides what a
 * result means for a key: a refusal makes the key invalid, an outage doesn't. Fields whose stored value can
 * change while the user types use `SettingInput`, which keeps the typed text.
 *
 * A chat stores the ids of its model, never a key or an address. `resolveEffectiveMainPreset` turns them into a model
 * to call, or says why that's impossible. A model on the user's machine is never replaced by one elsewhere.
 */

export { useVantreAutoSetup } from "./hosted/useVantreAutoSetup";
export { EngineInUseModal } from "./localEngine/EngineInUseModal";
export { useLocalEngineStore } from "./localEngine/localEngineStore";
export { isActiveInstall } from "./localEngine/panel/activeInstall";
export { formatByteSize } from "./localEngine/panel/amounts";
export { prepareLocalEngine } from "./localEngine/prepareLocalEngine";
export { startModel } from "./localEngine/startModel";
export { subscribeLocalEngineState } from "./localEngine/subscribeLocalEngineState";
export { useLocalEngineProviderRegistration } from "./localEngine/useLocalEngineProviderRegistration";
export { withInstalledModel } from "./localEngine/withInstalledModel";
export * from "./localServer/connectLocalServer";
export * from "./localServer/disconnectLocalServer";
export { findLocalEngineProvider } from "./localServer/findLocalEngineProvider";
export * from "./localServer/localEndpoints";
export { MainProvider } from "./mainContext/MainProvider";
export * from "./mainContext/mainPresets";
export { connectModels } from "./needs";
export { ModelSelector } from "./picker/ModelSelector";
export { selectionDisplayNames } from "./settings/codeMap/namingModels";
export { showLocalServer } from "./start/showLocalServer";
export * from "./views";
