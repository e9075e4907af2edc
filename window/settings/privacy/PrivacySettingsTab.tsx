/*
 * Gives the explanation of error reports a settings page of its own.
 */
import { SettingsPage } from "../../kit";
import { ErrorReportingSettings } from "./ErrorReportingSettings";

export const PrivacySettingsTab = () => (
  <SettingsPage>
    <ErrorReportingSettings />
  </SettingsPage>
);
