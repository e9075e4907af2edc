import { showLanguage } from "../../i18n";
import { useGlobalStore } from "../global/store";

/** Shows the window in the language from the settings, whoever changes it. */
useGlobalStore.subscribe(
  ({ language }) => language,
  (language) => void showLanguage(language),
);
