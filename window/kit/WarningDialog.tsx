import { type ReactNode, useId } from "react";
import { useTranslation } from "../i18n";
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
}

/** Asks before the user's text gets lost. */
export function WarningDialog({ title, children, actions, onCancel }: WarningDialogProps) {
  const { t } = useTranslation();
  const titleId = useId();
  return (
    <ModalPortal onCancel={onCancel}>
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
