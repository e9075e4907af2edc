import type { Namespaces } from "./resources";

// A text is always asked for by its full key ("chat:input.attachFile"); a key that no English table holds
// doesn't compile. The first namespace of the list could be left out of a key, so it is one without texts.
declare module "i18next" {
  interface CustomTypeOptions {
    defaultNS: ["none", ...(keyof Namespaces)[]];
    resources: Namespaces & { none: Record<never, string> };
  }
}
