/*
 * Shows the project's description for editing once it has been generated, and the progress of that
 * generation before. Typed text is held locally and saved after a pause through saveDescription,
 * with flushes on blur, on unmount and before the window unloads so that a pending save isn't
 * lost.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import {
  debounceLatest,
  getProjectStoreState,
  keepDescription,
  setProjectStorageItem,
  useAppDescriptionProgress,
  useHasAppDescriptionGenerated,
  useProjectDescription,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingTitle,
  TextArea,
  useWindowEvent,
} from "../../kit";
import styles from "./ProjectDescriptionSection.module.css";

const SAVE_AFTER_MS = 3000;

/** Updates the store only if the project is still open when its text is saved. */
function saveDescription(projectPath: string, text: string) {
  keepDescription(projectPath, text);
  // Looked up when the save runs, which can be after a switch to another project. Without an open
  // store, the text goes to projectPath's own storage.
  const open = getProjectStoreState();
  if (open?.currentProjectPath === projectPath) open.setProjectDescription(text);
  else setProjectStorageItem(projectPath, "projectDescription", text);
}

/** The field for the project's description, which agents get. */
export function ProjectDescriptionSection({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const progress = useAppDescriptionProgress();
  return (
    <SettingContainer id="setting-project-description">
      <SettingTitle>{t("settings:projectDescription.title")}</SettingTitle>
      {useHasAppDescriptionGenerated() ? (
        <DescriptionField projectPath={projectPath} />
      ) : (
        <SettingInfo role="status">
          {progress < 1
            ? t("settings:projectDescription.generationProgress", { percent: Math.floor(100 * progress) })
            : t("settings:projectDescription.generationInProgress")}
        </SettingInfo>
      )}
      <SettingDescription>{t("settings:projectDescription.description")}</SettingDescription>
    </SettingContainer>
  );
}

function DescriptionField({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const stored = useProjectDescription() ?? "";
  // Undefined means that nothing is being edited and the stored text shows. An empty string counts
  // as typed, so the field can be cleared.
  const [typed, setTyped] = useState<string>();
  const field = useRef<HTMLTextAreaElement>(null);
  // Memoized because a new debouncer on each render would not know of the save still pending in
  // the old one.
  const save = useMemo(
    () => debounceLatest((latest: string) => saveDescription(projectPath, latest), SAVE_AFTER_MS),
    [projectPath],
  );

  // Returns flush as the cleanup, so leaving the page saves at once.
  useEffect(() => save.flush, [save]);
  useWindowEvent("beforeunload", save.flush);
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.setSelectionRange(0, 0);
  }, []);

  return (
    <TextArea
      ref={field}
      id="appDescription"
      className={styles.field}
      aria-label={t("settings:projectDescription.title")}
      placeholder={t("settings:projectDescription.placeholder")}
      value={typed ?? stored}
      onChange={(event) => {
        setTyped(event.target.value);
        save(event.target.value);
      }}
      // After this, the field shows changes from other windows again.
      onBlur={() => {
        // Writes the pending text before typed is dropped, since the field then falls back to the
        // stored value and would otherwise show older text.
        save.flush();
        setTyped(undefined);
      }}
    />
  );
}
