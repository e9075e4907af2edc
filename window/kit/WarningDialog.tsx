import { type ReactNode, useId } from "react";
import { useTranslation } from "../i18n";
import { useSettledKeys } from "./hooks/useSettledKeys";
import { IconButton } from "./IconButton";
import { CloseIcon, WarningIcon } from "./icons";
import { ModalButtons, ModalContent, ModalTitle } from "./ModalElements";
import { ModalPortal } from "./ModalPortal";
import styles from "./WarningDialog.module.css";

interface WarningDialogProps {
  title: ReactNode;
  children: ReactNode;
  /** the buttons; give the safe one `autoFocus` */
  actions: ReactNode;
  onCancel: () => void;
  /** nobody has just asked for it: no key answers it that was meant for what the user was writing */
  comesByItself?: boolean;
}

/** Asks before the user's text gets lost. */
export function WarningDialog({ title, children, actions, onCancel, comesByItself }: WarningDialogProps) {
  const { t } = useTranslation();
  const titleId = useId();
  const guardKeys = useSettledKeys();
  return (
    <ModalPortal onCancel={onCancel} onKeyDownCapture={comesByItself ? guardKeys : undefined}>
      <ModalContent aria-labelledby={titleId}>
        <IconButton
          icon={CloseIcon}
          label={t("common:buttons.close")}
          tooltip={{ wrapperStyles: { position: "absolute", top: 10, right: 10 } }}
          onClick={onCancel}
        />
        <ModalTitle id={titleId} className={styles.title}>
          <WarningIcon /> {title}
        </ModalTitle>
        <div className={styles.body}>{children}</div>
        <ModalButtons>{actions}</ModalButtons>
      </ModalContent>
    </ModalPortal>
  );
}
