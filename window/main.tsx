import "./bridge/publish";
import { setConnectionTexts, setNoticeLanguage } from "./bridge";
import { i18n, localizeHostText, showLanguage } from "./i18n";
import { startWindow } from "./shell";

const language = showLanguage();
setConnectionTexts((name) => i18n.t(`common:connection.${name}`));
setNoticeLanguage((text) => language.then(() => localizeHostText(text)));

// The first frame is in the user's language already.
void language.then(startWindow);
