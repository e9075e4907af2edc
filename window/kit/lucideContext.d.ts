// The package only has types for its index, and the index loads every icon.
declare module "lucide-react/dist/esm/context.mjs" {
  export { LucideProvider } from "lucide-react";
}
