import { showLanguage } from "../../i18n";
import { useGlobalStore } from "../global/store";

/** The window speaks the language that its settings name, whoever has changed them. */
useGlobalStore.subscribe(
  ({ language }) => language,
  (language) => void showLanguage(language),
);
