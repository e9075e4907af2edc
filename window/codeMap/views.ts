/*
 * Defers the import of the code map page through a lazy view.
 */
import { lazyView } from "../kit";
import type { StayingTabViewProps } from "../workspace";

export const CodeMapPage = lazyView<StayingTabViewProps>(
  async () => (await import("./CodeMapPage")).CodeMapPage,
);
