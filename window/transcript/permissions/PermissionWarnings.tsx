/*
 * Judges how risky a request is and shows the matching warnings. The dialogs use the same checks
 * to pick the frame's warning look and to hide "Always Allow", so a change here affects both.
 */
import type { PermissionInfo } from "../../../contract";
import { useTranslation } from "../../i18n";
import { AutoDenyCountdown } from "./AutoDenyCountdown";
import { ExternalWarningLabel } from "./ExternalWarningLabel";

/** Dangerous calls need consent every time, whatever the user has allowed before. */
export const isDangerous = (info: PermissionInfo): boolean =>
  (info.type === "bash" && info.dangerous === true) ||
  (info.type === "file_editing" && info.startsPrograms === true);

/**
 * Being outside the project only warns and doesn't rule this out; danger does. A script without a
 * site has nothing that a lasting permission could be tied to.
 */
export const canBeAllowedForGood = (info: PermissionInfo): boolean =>
  !isDangerous(info) &&
  !["routine", "question", "screenshot"].includes(info.type) &&
  (info.type !== "browser_script" || info.site !== undefined);

export const isOutsideProject = (info: PermissionInfo): boolean =>
  (info.type === "file_editing" || info.type === "directory") && info.isExternal === true;

/**
 * Warnings can add up: an edit outside the project that also starts programs shows two labels.
 */
export function PermissionWarnings({ info }: { info: PermissionInfo }) {
  const { t } = useTranslation();
  return (
    <>
      {isOutsideProject(info) && (
        <ExternalWarningLabel>{t("chat:fileEdit.outsideProjectDirectory")}</ExternalWarningLabel>
      )}
      {info.type === "file_editing" && info.startsPrograms && (
        <ExternalWarningLabel>{t("chat:fileEdit.startsPrograms")}</ExternalWarningLabel>
      )}
      {info.type === "bash" && info.dangerous && (
        <ExternalWarningLabel>
          {info.dangerReason || t("chat:toolCall.permission.bash.dangerDefault")}
          {info.autoDenyDeadline && <AutoDenyCountdown deadline={info.autoDenyDeadline} />}
        </ExternalWarningLabel>
      )}
    </>
  );
}
