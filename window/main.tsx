import "./bridge/publish";
import { setConnectionTexts } from "./bridge";
import { i18n, showLanguage } from "./i18n";
import { startWindow } from "./shell";

setConnectionTexts((name) => i18n.t(`common:connection.${name}`));

// The first frame is in the user's language already.
void showLanguage().then(startWindow);
