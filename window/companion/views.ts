/*
 * Wraps the companion's views in lazy loaders, so that importing them from here doesn't yet load
 * their modules; the props of the onboarding are imported as a type only.
 */
import { lazyView, type SettingsPageProps } from "../kit";
import type { OnboardingProps } from "./onboarding/RealtimeOnboarding";

export const CompanionPanel = lazyView<{ onRequestClose(): void }>(
  async () => (await import("./panel/CompanionPanel")).CompanionPanel,
);
export const CompanionSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./settings/CompanionSettingsPage")).CompanionSettingsPage,
);
export const RealtimeOnboarding = lazyView<OnboardingProps>(
  async () => (await import("./onboarding/RealtimeOnboarding")).RealtimeOnboarding,
);
export const OrbOverlayHost = lazyView<{ yieldToModal: boolean }>(
  async () => (await import("./orb/OrbOverlayHost")).OrbOverlayHost,
);

/**
 * Resolves to the whole module, not to one export as above.
 */
export const loadGreeting = () => import("./facts/workspaceGreeting");
