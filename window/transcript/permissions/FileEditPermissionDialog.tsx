import { useTranslation } from "../../i18n";
import { ExternalWarningLabel } from "./ExternalWarningLabel";
import { PermissionButton } from "./PermissionButton";
import { PermissionShell } from "./PermissionShell";

interface FileEditPermissionDialogProps {
  filepath: string;
  isExternal: boolean;
  startsPrograms: boolean;
  onDeny(): void;
  onApprove(approved: boolean, saveToChat: boolean): void;
  onKeepSelections(): void;
  onAlwaysAllow(): void;
}

/** Asks for consent to an edit whose changes are shown above. */
export function FileEditPermissionDialog(props: FileEditPermissionDialogProps) {
  const { t } = useTranslation();
  const { filepath, isExternal, startsPrograms } = props;
  const warns = isExternal || startsPrograms;
  return (
    <PermissionShell
      isExternal={warns}
      hideAlwaysAllow={startsPrograms}
      showDenialFlow={false}
      alwaysAllowWrapperTestId="file-edit-permission-always-allow"
      onDeny={props.onDeny}
      onApprove={() => props.onApprove(true, false)}
      onAlwaysAllow={props.onAlwaysAllow}
      extraButtons={
        <PermissionButton variant={warns ? "outline-warning" : "outline"} onClick={props.onKeepSelections}>
          {t("chat:fileEdit.keepMySelections")}
        </PermissionButton>
      }
    >
      {isExternal && (
        <ExternalWarningLabel>{t("chat:fileEdit.outsideProjectDirectory")}</ExternalWarningLabel>
      )}
      {startsPrograms && <ExternalWarningLabel>{t("chat:fileEdit.startsPrograms")}</ExternalWarningLabel>}
      <code>{t("chat:fileEdit.allowEditTo", { filepath })}</code>
    </PermissionShell>
  );
}
