import { LucideProvider } from "lucide-react/dist/esm/context.mjs";
import type { ReactNode } from "react";

/** Sets the stroke of all icons inside, and the default for their size. */
export const IconStyle = ({ children }: { children: ReactNode }) => (
  <LucideProvider size={16} strokeWidth={1.75}>
    {children}
  </LucideProvider>
);
