import "./bridge/publish";
import { showLanguage } from "./i18n";
import { startWindow } from "./shell";

// The first frame is in the user's language already.
void showLanguage().then(startWindow);
