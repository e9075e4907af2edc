/*
 * Puts the sections of the general settings in their order on the page. Most are shown
 * unconditionally, while beta updates and the account depend on what the host offers.
 */
import { hostOffers } from "../../core";
import { SettingsPage } from "../../kit";
import { AccountSection } from "../account/AccountSection";
import { AppBehaviorSection } from "./AppBehaviorSection";
import { BetaUpdatesSection } from "./BetaUpdatesSection";
import { ChatManagementSection } from "./ChatManagementSection";
import { ClearCacheSection } from "./ClearCacheSection";
import { LanguageSection } from "./LanguageSection";
import { NotificationsSection } from "./NotificationsSection";
import { StudioThemeSection } from "./StudioThemeSection";
import { WebSearchSection } from "./WebSearchSection";
import { WorkspaceModeSection } from "./WorkspaceModeSection";

/**
 * A section the host doesn't offer is never mounted, so its hooks don't run either. Clearing the
 * cache stays last, whichever of the two are present.
 */
export const GeneralSettingsPage = () => (
  <SettingsPage>
    <WorkspaceModeSection />
    <StudioThemeSection />
    <LanguageSection />
    <ChatManagementSection />
    <NotificationsSection />
    <AppBehaviorSection />
    <WebSearchSection />
    {hostOffers("updates") && <BetaUpdatesSection />}
    {hostOffers("account") && <AccountSection />}
    <ClearCacheSection />
  </SettingsPage>
);
