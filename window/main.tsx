import "./bridge/publish";
import { setConnectionTexts, setNoticeLanguage } from "./bridge";
import { i18n, localizeHostText, showLanguage } from "./i18n";
import { startWindow } from "./shell";

const language = showLanguage();
setConnectionTexts((name) => i18n.t(`common:connection.${name}`));
setNoticeLanguage((text) => language.then(() => localizeHostText(text)));

// The window starts after the texts are loaded, so that it appears in the user's language.
void language.then(startWindow);
