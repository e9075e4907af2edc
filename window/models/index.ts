/**
 * The user's providers and models, which `useGlobalStore` holds. `discovery/` asks the host for a server's
 * models, `keys/` finds out whether a key works, and `localServer/` connects a model server on the user's
 * machine, which a window also looks for while it starts. Only the newest check of a provider may tell its
 * result, and only `keys/verdict.ts` says what that means for a key: a refusal makes it invalid, an outage doesn't.
 * What can change by itself is typed into a `SettingInput`, which is the user's while it has the focus.
 *
 * A chat keeps the ids of its model, never a key or an address. `resolveEffectiveMainPreset` makes them a
 * model to call, or says why that can't be. What ran on the user's machine is never replaced by a model
 * elsewhere.
 */

export { useVantreAutoSetup } from "./hosted/useVantreAutoSetup";
export { EngineInUseModal } from "./localEngine/EngineInUseModal";
export { useLocalEngineStore } from "./localEngine/localEngineStore";
export { isActiveInstall } from "./localEngine/panel/activeInstall";
export { formatByteSize } from "./localEngine/panel/amounts";
export { prepareLocalEngine } from "./localEngine/prepareLocalEngine";
export { subscribeLocalEngineState } from "./localEngine/subscribeLocalEngineState";
export { takeEngine } from "./localEngine/takeEngine";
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
