/** The props that the settings dialog passes to each page. */
export interface SettingsPageProps {
  /** whether the page is visible; the others stay mounted, so that the search finds their sections */
  isActive: boolean;
  onClose: () => void;
  /** stores the API keys and providers, and closes the settings */
  onSave: () => void;
}
