import type { PermissionInfo } from "../../../contract";
import { useIsStudioMode } from "../../core";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { PermissionButton } from "./PermissionButton";
import { PermissionShell } from "./PermissionShell";
import { canBeAllowedForGood, isDangerous, isOutsideProject } from "./PermissionWarnings";
import { purposeOf } from "./purposeOf";
import { WholeAct } from "./WholeAct";

interface FileEditPermissionDialogProps {
  callId: string;
  info: Extract<PermissionInfo, { type: "file_editing" }>;
  onDeny(reason?: string): void;
  onApprove(approved: boolean, saveToChat: boolean): void;
  /** present once the user has accepted or rejected some of the changes */
  onKeepSelections?(): void;
  onAlwaysAllow(): void;
}

/** Asks for consent to an edit, below the row that shows its changes. */
export function FileEditPermissionDialog(props: FileEditPermissionDialogProps) {
  const { t } = useTranslation();
  const { info } = props;
  const warns = isOutsideProject(info) || isDangerous(info);
  // If the edit's code is folded (see `purposeOf`), the question names the file without its folder.
  const isFolded = purposeOf(info, {}, useIsStudioMode()) !== undefined;
  return (
    <PermissionShell
      callId={props.callId}
      isExternal={warns}
      hideAlwaysAllow={!canBeAllowedForGood(info)}
      wrapContent={false}
      alwaysAllowWrapperTestId="file-edit-permission-always-allow"
      onDeny={props.onDeny}
      onApprove={() => props.onApprove(true, false)}
      onAlwaysAllow={props.onAlwaysAllow}
      extraButtons={
        props.onKeepSelections && (
          <PermissionButton variant={warns ? "outline-warning" : "outline"} onClick={props.onKeepSelections}>
            {t("chat:fileEdit.keepMySelections")}
          </PermissionButton>
        )
      }
    >
      <WholeAct info={info} args={{}}>
        {t("chat:fileEdit.allowEditTo", { filepath: isFolded ? pathBaseName(info.filepath) : info.filepath })}
      </WholeAct>
    </PermissionShell>
  );
}
