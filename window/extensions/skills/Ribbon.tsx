/*
 * Renders the message that follows the install, update or removal of a skill, with buttons that
 * fit the kind of action. The state lives in the `ribbon` object that the caller passes in: the
 * component reads the last action and the pause flag from it, and sends undo, dismiss and pause
 * requests back to it. Pointer and focus events set one shared flag, which also stops and resumes
 * the animated bar.
 */
import { useTranslation } from "../../i18n";
import { Button, CheckIcon, CloseIcon, IconButton } from "../../kit";
import { openWithSystem } from "../parts/leaveSettings";
import { Text } from "../parts/parts";
import parts from "../parts/parts.module.css";
import styles from "./Ribbon.module.css";
import { scopeWord, useSkillInstallPaths } from "./skillPlaces";
import { RIBBON_MS, type SuccessRibbon } from "./useSuccessRibbon";

/** Shows the last install or removal with an undo button. It doesn't disappear while the pointer or focus is on it. */
export function Ribbon({ ribbon, floats }: { ribbon: SuccessRibbon; floats?: boolean }) {
  const { t } = useTranslation();
  const { folderOf } = useSkillInstallPaths();
  const { lastAction, isPaused, setPaused } = ribbon;
  // The hooks above have to run before this return, because React needs the same hook calls on
  // every render, with or without an action.
  if (!lastAction) return null;
  const { kind, name, scope, version, trashId } = lastAction;
  const isRemoval = kind === "uninstalled";
  // Used for installs and updates; a removal takes its whole sentence from another text below.
  const where = t(`settings:skills.preview.ribbon.${kind === "updated" ? "updatedIn" : "availableIn"}`);
  // The hint continues the sentence after the scope. If it starts with "-", which completes a German compound, or with
  // ".", no space comes before it.
  const hint = t("settings:marketplacePreviewPane.ribbon.scopeTypeHint", { name });
  // The key is the trash id where there is one and the skill name otherwise. When it changes,
  // React builds a new element, so the bar's CSS animation starts from the beginning. An update
  // gets no undo button, and a removal gets no folder button.
  return (
    <div
      key={trashId ?? name}
      role="status"
      className={`${styles.ribbon} ${floats ? styles.floating : ""}`}
      onPointerEnter={() => setPaused(true)}
      onPointerLeave={() => setPaused(false)}
      onFocus={() => setPaused(true)}
      onBlur={() => setPaused(false)}
    >
      <CheckIcon />
      <div className={parts.grow}>
        <strong>{`${t(`settings:skills.preview.ribbon.${kind}`)} ${name}${version ? ` v${version}` : ""}`}</strong>
        <Text>
          {isRemoval
            ? t("settings:skillsSettingsTab.removedFromScope", { scope: scopeWord(scope) })
            : `${where} ${scopeWord(scope)}${/^[-.]/.test(hint) ? "" : " "}${hint}`}
        </Text>
      </div>
      {!isRemoval && (
        <Button
          small
          title={t("settings:skills.preview.ribbon.showOnDisk")}
          onClick={() => openWithSystem(`${folderOf(scope)}/${name}`)}
        >
          {t("settings:skills.preview.ribbon.openFolder")}
        </Button>
      )}
      {kind !== "updated" && (
        <Button
          small
          variant={isRemoval ? "secondary" : "danger"}
          title={
            isRemoval
              ? t("settings:skillsSettingsTab.restoreTitle", { name })
              : t("settings:skills.preview.ribbon.undoUninstallTitle")
          }
          onClick={ribbon.undo}
        >
          {t("settings:skills.preview.ribbon.undo")}
        </Button>
      )}
      <IconButton
        icon={CloseIcon}
        label={t("settings:skills.preview.ribbon.dismiss")}
        onClick={ribbon.dismiss}
      />
      <span
        className={styles.bar}
        style={{ animationDuration: `${RIBBON_MS}ms`, animationPlayState: isPaused ? "paused" : "running" }}
      />
    </div>
  );
}
