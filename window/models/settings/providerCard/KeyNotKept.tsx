import { KEYS_UNREADABLE } from "../../../../contract";
import { useGlobalStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, ErrorText } from "../../../kit";
import styles from "./ProviderCard.module.css";

/** Warns that keys will be lost after a restart, and offers to start afresh if the file that holds them is damaged. */
export function KeyNotKept() {
  const { t } = useTranslation();
  const failure = useGlobalStore((store) => store.keysNotKept);
  if (!failure) return null;
  const isDamaged = failure.includes(KEYS_UNREADABLE);
  const reason = isDamaged ? t("settings:models.provider.error.keysDamaged") : failure;
  return (
    <>
      <ErrorText>{t("settings:models.provider.error.keyNotKept", { reason })}</ErrorText>
      {isDamaged && (
        <Button className={styles.add} onClick={() => void useGlobalStore.getState().beginKeysAnew()}>
          {t("settings:models.provider.button.setKeysAside")}
        </Button>
      )}
    </>
  );
}
