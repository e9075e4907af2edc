import type { PhoneChatOpenRequest } from "../../../contract";
import { getProjectStoreState } from "../../core";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { openPhoneChat, pinRemoteMirror } from "./openPhoneChat";
import styles from "./PhoneChatOfferBanner.module.css";
import { usePhoneChatOfferStore } from "./phoneChatOffers";

/** How long to wait for the project's tabs to open before the chat's tab is added. */
const PROJECT_OPENS_MS = 700;

function openWithProject(offer: PhoneChatOpenRequest): void {
  usePhoneChatOfferStore.getState().dismiss(offer.chatId);
  pinRemoteMirror(offer.chatId);
  getProjectStoreState()?.setCurrentPath(offer.projectPath);
  setTimeout(openPhoneChat, PROJECT_OPENS_MS, offer);
}

/** Offers to open a chat that was started on a phone in another project. */
export function PhoneChatOfferBanner() {
  const { t } = useTranslation();
  const offer = usePhoneChatOfferStore(({ offers }) => offers.at(0));
  if (!offer) return null;
  const project = offer.projectPath.split(/[\\/]/).findLast(Boolean) ?? offer.projectPath;
  return (
    <div className={styles.banner} role="status">
      <p className={styles.text}>{t("chat:remoteTurn.offerCreatedElsewhere", { project })}</p>
      <Button variant="primary" onClick={() => openWithProject(offer)}>
        {t("chat:remoteTurn.offerOpen")}
      </Button>
      <Button variant="quiet" onClick={() => usePhoneChatOfferStore.getState().dismiss(offer.chatId)}>
        {t("chat:remoteTurn.offerDismiss")}
      </Button>
    </div>
  );
}
