/*
 * Mounts the companion's surfaces while the companion is enabled, and its corner logo while the
 * caption store is active as well. Both come from lazily imported modules.
 */
import { useCompanionConfig } from "../core";
import { lazyView, usePresence } from "../kit";
import { useCompanionCaptionStore } from "./logo/captionStore";

const Surfaces = lazyView<{ projectPath: string }>(
  async () => (await import("./CompanionSurfaces")).CompanionSurfaces,
);
const CornerLogo = lazyView<{ isShown: boolean }>(async () => (await import("./logo/CornerLogo")).CornerLogo);

export const CompanionOverlays = ({ projectPath }: { projectPath: string }) =>
  useCompanionConfig().enabled && <Surfaces projectPath={projectPath} />;

export function VantreChatCornerLogo() {
  const isActive = useCompanionCaptionStore(({ active, cornerRetired }) => active && !cornerRetired);
  const isShown = useCompanionConfig().enabled && isActive;
  // usePresence can keep the logo mounted while it leaves, so `isShown` may already be false here.
  return usePresence(isShown || undefined).shown && <CornerLogo isShown={isShown} />;
}
