import { SettingsPage } from "../controls";
import { ErrorReportingSettings } from "./ErrorReportingSettings";

export const PrivacySettingsTab = () => (
  <SettingsPage>
    <ErrorReportingSettings />
  </SettingsPage>
);
