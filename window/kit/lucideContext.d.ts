// The package has types for its index only, and the index loads every icon.
declare module "lucide-react/dist/esm/context.mjs" {
  export { LucideProvider } from "lucide-react";
}
