import { lazyView } from "../kit";
import type { StayingTabViewProps } from "../workspace";

export const RoutinesPage = lazyView<StayingTabViewProps>(
  async () => (await import("./page/RoutinesPage")).RoutinesPage,
);
