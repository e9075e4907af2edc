/*
 * Puts the code map's settings into the shared settings page frame.
 */
import { SettingsPage } from "../../../kit";
import { CodeMapSettings } from "./CodeMapSettings";

export const CodeMapSettingsPage = () => (
  <SettingsPage>
    <CodeMapSettings />
  </SettingsPage>
);
