/*
 * Lists the names of unsaved files below a prompt; each name is also its React key, so names must
 * differ.
 */
import { useTranslation } from "../../../i18n";
import styles from "./UnsavedFileList.module.css";

export function UnsavedFileList({ names }: { names: readonly string[] }) {
  const { t } = useTranslation();
  return (
    <>
      <p>{t("fileBrowser:editor.unsavedFilesPrompt")}</p>
      <ul className={styles.files}>
        {names.map((name) => (
          <li key={name}>{name}</li>
        ))}
      </ul>
    </>
  );
}
