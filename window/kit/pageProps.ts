/** What the settings modal gives to each of its pages. */
export interface SettingsPageProps {
  /** whether it is the page in view; the others stay mounted so that the search finds their sections */
  isActive: boolean;
  onClose: () => void;
  /** keeps the providers' keys, tells the host of the providers, and closes the settings */
  onSave: () => void;
}
