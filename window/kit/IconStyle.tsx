import { LucideProvider } from "lucide-react/dist/esm/context.mjs";
import type { ReactNode } from "react";

/** Gives every icon below it the same stroke, and the same size unless it names its own. */
export const IconStyle = ({ children }: { children: ReactNode }) => (
  <LucideProvider size={16} strokeWidth={1.75}>
    {children}
  </LucideProvider>
);
