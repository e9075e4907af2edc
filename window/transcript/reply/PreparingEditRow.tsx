/*
 * Shows that an edit is still being prepared, with the file's path relative to the project if the
 * path is already known.
 */
import { toProjectRelativePath } from "../../chat";
import { useTranslation } from "../../i18n";
import { AnimatedEllipsis } from "../status/AnimatedEllipsis";
import styles from "./PreparingEditRow.module.css";
import { useReply } from "./replyContext";

interface PreparingEditRowProps {
  toolName?: string;
  filepath?: string;
}

export function PreparingEditRow({ toolName, filepath }: PreparingEditRowProps) {
  const { t } = useTranslation();
  const { projectPath } = useReply();
  // Upper and lower case don't matter: "Write" and "write" both give the text for writing. Other
  // names, and a missing one, give the text for editing.
  const isWrite = toolName?.toLowerCase() === "write";
  return (
    <div className={styles.row}>
      {t(isWrite ? "chat:fileEdit.preparingWrites" : "chat:fileEdit.preparingEdits")}
      {filepath && (
        <>
          {" "}
          <span className={styles.for}>{t("chat:fileEdit.for")}</span>{" "}
          <span className={styles.file}>{toProjectRelativePath(filepath, projectPath)}</span>
        </>
      )}
      <AnimatedEllipsis />
    </div>
  );
}
