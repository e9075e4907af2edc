import { useTranslation } from "../../i18n";
import { ExternalWarningLabel } from "./ExternalWarningLabel";
import { PermissionButton } from "./PermissionButton";
import { PermissionShell } from "./PermissionShell";

interface FileEditPermissionDialogProps {
  filepath: string;
  isExternal: boolean;
  onDeny(): void;
  onApprove(approved: boolean, saveToChat: boolean): void;
  onKeepSelections(): void;
  onAlwaysAllow(): void;
}

/** Asks for consent to an edit whose changes are shown above. */
export function FileEditPermissionDialog(props: FileEditPermissionDialogProps) {
  const { t } = useTranslation();
  const { filepath, isExternal } = props;
  return (
    <PermissionShell
      isExternal={isExternal}
      showDenialFlow={false}
      alwaysAllowWrapperTestId="file-edit-permission-always-allow"
      onDeny={props.onDeny}
      onApprove={() => props.onApprove(true, false)}
      onAlwaysAllow={props.onAlwaysAllow}
      extraButtons={
        <PermissionButton
          variant={isExternal ? "outline-warning" : "outline"}
          onClick={props.onKeepSelections}
        >
          {t("chat:fileEdit.keepMySelections")}
        </PermissionButton>
      }
    >
      {isExternal && (
        <ExternalWarningLabel>{t("chat:fileEdit.outsideProjectDirectory")}</ExternalWarningLabel>
      )}
      <code>{t("chat:fileEdit.allowEditTo", { filepath })}</code>
    </PermissionShell>
  );
}
