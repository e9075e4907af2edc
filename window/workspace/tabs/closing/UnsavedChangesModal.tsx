import { useCurrentProjectPath } from "../../../core";
import { useTranslation } from "../../../i18n";
import { toSlashRelativePath } from "../../files";
import {
  Button,
  CloseIcon,
  IconButton,
  ModalButtons,
  ModalContent,
  ModalPortal,
  ModalTitle,
  WarningIcon,
} from "../../kit";
import type { ClosingAnswer, ClosingQuestion } from "./closeTabs";
import styles from "./UnsavedChangesModal.module.css";

interface UnsavedChangesModalProps {
  files: Extract<ClosingQuestion, { kind: "unsavedFile" | "unsavedFiles" }>;
  onAnswer: (answer: ClosingAnswer) => void;
}

/** Asks what becomes of unsaved text when its tab closes. */
export function UnsavedChangesModal({ files, onAnswer }: UnsavedChangesModalProps) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const cancel = () => onAnswer("cancel");
  return (
    <ModalPortal onCancel={cancel}>
      <ModalContent>
        <IconButton
          icon={CloseIcon}
          label={t("common:buttons.close")}
          tooltip={{ wrapperStyles: { position: "absolute", top: 10, right: 10 } }}
          onClick={cancel}
        />
        <ModalTitle className={styles.title}>
          <WarningIcon /> {t("chat:message.unsaved")}
        </ModalTitle>
        {files.kind === "unsavedFile" ? (
          <p className={styles.body}>
            <b>{toSlashRelativePath(projectPath, files.path)}</b> {t("common:unsavedChanges.body")}
          </p>
        ) : (
          <p className={styles.body}>{t("chat:tabs.confirmCloseUnsaved", { count: files.count })}</p>
        )}
        {files.kind === "unsavedFile" && <strong>{t("common:unsavedChanges.prompt")}</strong>}
        <ModalButtons>
          <Button onClick={() => onAnswer("go on")}>{t("common:buttons.discard")}</Button>
          {files.kind === "unsavedFile" ? (
            <Button variant="primary" autoFocus onClick={() => onAnswer("save")}>
              {t("common:buttons.save")}
            </Button>
          ) : (
            <Button autoFocus onClick={cancel}>
              {t("common:buttons.cancel")}
            </Button>
          )}
        </ModalButtons>
      </ModalContent>
    </ModalPortal>
  );
}
