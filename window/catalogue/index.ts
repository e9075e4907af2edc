/**
 * The built-in providers and their models (`predefined/`), and the functions that turn a chosen model into a
 * preset (`presets/`), which contains all that is needed to call it. Only data and functions, without state.
 */

export * from "./attachmentKind";
export * from "./attachmentTypes";
export * from "./keyValidation";
export * from "./localizeModelNames";
export * from "./localModels";
export * from "./modelInfo";
export * from "./modelListings";
export * from "./modelRefs";
export * from "./modelSettings";
export * from "./modelTiers";
export { PREDEFINED_PROVIDERS } from "./predefined";
export * from "./predefined/capabilities";
export { LOCAL_PROVIDER } from "./predefined/local";
export * from "./presets";
export * from "./providers";
export * from "./samplingParams";
export * from "./tokenBudget";
export * from "./vantreModels";
