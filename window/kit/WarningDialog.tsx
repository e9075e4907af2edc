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
  /** the buttons; give `autoFocus` to the safe one */
  actions: ReactNode;
  onCancel: () => void;
  /** the dialog doesn't follow from a click or key, so keys that were meant for a text mustn't answer it */
  comesByItself?: boolean;
}

/** Asks before text of the user is lost. */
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
