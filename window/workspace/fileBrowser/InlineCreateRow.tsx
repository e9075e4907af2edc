/*
 * Shows a name field as a row of the tree and creates a file or folder from what is typed. Enter
 * has the name validated, then the store creates the entry, and the new path is reported to the
 * tree. Escape, an empty name or leaving the field gives up the creation. After a failure the
 * field stays open with the error, provided it still has the focus. `isSubmitting` spans the
 * asynchronous part and keeps a second Enter or a blur from interfering.
 */
import { type CSSProperties, useRef, useState } from "react";
import { getErrorMessage, getProjectStoreState, LogCategory, logger } from "../../core";
import { fileSystemService, type PendingCreate, pathSep, useFileBrowserStore } from "../../files";
import { useTranslation } from "../../i18n";
import { FileTypeIcon, FolderIcon, isCommitEnterKey, useFieldFocus } from "../../kit";
import { showFileAs } from "../editor/openFiles/openFiles";
import styles from "./FileTree.module.css";

interface InlineCreateRowProps extends PendingCreate {
  depth: number;
  isManual: boolean;
  onCreated(path: string): void;
}

export function InlineCreateRow({ parentPath, type, depth, isManual, onCreated }: InlineCreateRowProps) {
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  // A ref instead of state, because the event handlers must see the new value at once and not only
  // after a render.
  const isSubmitting = useRef(false);
  const [name, setName] = useState("");
  const [error, setError] = useState("");
  const label = type === "file" ? t("fileBrowser:create.fileName") : t("fileBrowser:create.folderName");
  const close = () => useFileBrowserStore.getState().cancelCreate({ parentPath, type });
  useFieldFocus(field);

  /** Returns the error, or null if the entry was created. In that case this row is gone. */
  async function create(newName: string): Promise<string | null> {
    const projectPath = getProjectStoreState()?.currentProjectPath;
    if (!projectPath) return t("fileBrowser:create.failed");
    // Checked before creating, since the validation can say what is wrong with the name, while a
    // failed creation yields only a general message.
    const problem = await fileSystemService.validateNodeName(newName, type === "folder", parentPath);
    if (problem) return problem;
    const { createFile, createFolder } = useFileBrowserStore.getState();
    const isCreated = await (type === "file" ? createFile : createFolder)(projectPath, parentPath, newName);
    if (!isCreated) return t("fileBrowser:create.failed");
    // In "/p/docs", the name "a.md" gives "/p/docs/a.md". The tree uses this path as the key of
    // the new row.
    const path = parentPath + pathSep + newName;
    // A new markdown file opens as text, since its rendered page would be empty.
    if (type === "file") showFileAs(path, "edit");
    onCreated(path);
    return null;
  }

  const submit = async () => {
    if (isSubmitting.current) return;
    if (!name.trim()) return close();
    isSubmitting.current = true;
    // An exception becomes a problem text like the others, so that the lines below run in each
    // case and the field can be submitted again.
    const problem = await create(name.trim()).catch((failure) => {
      logger.error(LogCategory.FILE_BROWSER, `Creating a ${type} failed: {}`, getErrorMessage(failure));
      return t("fileBrowser:create.failed");
    });
    isSubmitting.current = false;
    // The entry exists and this row is gone, so there is nothing left to update.
    if (problem === null) return;
    // A blur during the submission was ignored. If the user has left the field in the meantime,
    // the row closes now instead of showing an error.
    if (document.activeElement === field.current) setError(problem);
    else close();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: clicks in the field mustn't reach the tree
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field handles the keys
    <div
      className={styles.row}
      style={{ "--depth": depth } as CSSProperties}
      onClick={(event) => event.stopPropagation()}
      onContextMenu={(event) => event.stopPropagation()}
    >
      {isManual && <span className={styles.marks} />}
      <span className={styles.name}>
        <span className={styles.toggle}>
          <span />
          {type === "folder" ? <FolderIcon size={14} /> : <FileTypeIcon name={name.trim()} />}
        </span>
        <input
          ref={field}
          className={styles.field}
          placeholder={label}
          aria-label={label}
          aria-invalid={error !== ""}
          spellCheck={false}
          autoComplete="off"
          value={name}
          onChange={(event) => {
            setName(event.target.value);
            // The error was about the previous name.
            setError("");
          }}
          onBlur={() => !isSubmitting.current && close()}
          onKeyDown={(event) => {
            // Keeps typed characters from the key handlers of the elements around the field.
            event.stopPropagation();
            if (event.key === "Escape") close();
            else if (isCommitEnterKey(event)) void submit();
          }}
        />
        {error && (
          <span role="alert" className={styles.error}>
            {error}
          </span>
        )}
      </span>
    </div>
  );
}
