/*
 * Creates a studio project, or edits the name and description of an existing one, with the same
 * form. Creating waits for the result of `addProject` and keeps the dialog open on failure;
 * editing hands the change to `patchProject` and closes at once. When creating, the user can also
 * pick an existing folder, which then takes the place of a valid name as the condition for
 * submitting.
 */
import { type FormEvent, useId, useState } from "react";
import { type StudioFailure, type StudioProject, sanitizeProjectFolderName } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, Dialog, DialogButtons, DialogTitle, ErrorText, TextArea, TextInput } from "../../kit";
import { PathLine } from "../parts/marks";
import { pathFolderName } from "../pathTexts";
import { addProject, patchProject } from "../store/projectChanges";
import styles from "./dialogs.module.css";

interface NewProjectDialogProps {
  /**
   * Its presence switches the dialog to editing, which also hides the choice of a folder.
   */
  editing?: StudioProject;
  onClose(): void;
  onCreated?(path: string): void;
}

export function NewProjectDialog({ editing, onClose, onCreated }: NewProjectDialogProps) {
  const { t } = useTranslation();
  const titleId = useId();
  // The project supplies just the starting values. A different `editing` on a later render
  // wouldn't refill the fields.
  const [name, setName] = useState(editing?.name ?? "");
  const [description, setDescription] = useState(editing?.description ?? "");
  // Null until an existing folder is picked, and null again after it is cleared.
  const [folder, setFolder] = useState<string | null>(null);
  // The form shows "BUSY" with the text for "IO_ERROR"; the other codes have a text under their
  // own name.
  const [error, setError] = useState<StudioFailure["code"]>();
  const [isCreating, setCreating] = useState(false);
  // Editing needs a name that isn't blank. Creating needs a picked folder, or a name of which
  // something is left once it is made fit for a folder. A running creation blocks a second one.
  const canSubmit = !isCreating && Boolean(editing ? name.trim() : folder || sanitizeProjectFolderName(name));

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the window.
    event.preventDefault();
    if (editing) {
      // Not awaited, so the dialog doesn't report how the change went.
      void patchProject(editing.path, { name: name.trim(), description });
      return onClose();
    }
    setError(undefined);
    setCreating(true);
    const result = await addProject(name, description, folder);
    setCreating(false);
    // The dialog stays open with all entries, so the user can correct them and submit again.
    if (!result.ok) return setError(result.code);
    onClose();
    // Takes the path from the result, since the caller can't know it before the project exists.
    onCreated?.(result.value.path);
  }

  async function chooseFolder() {
    setError(undefined);
    // A failed picker is treated like a cancelled one: the folder chosen earlier stays.
    const picked = await window.hostAPI.studioPickFolder().catch(() => null);
    if (!picked) return;
    setFolder(picked);
    // Reads the name at this moment rather than the one from when the picker was opened. A typed
    // name is kept; a blank one is filled with the picked folder's name.
    setName((typed) => (typed.trim() ? typed : pathFolderName(picked)));
  }

  return (
    <Dialog onCancel={onClose} aria-labelledby={titleId} className={styles.box}>
      <DialogTitle id={titleId}>
        {t(editing ? "common:studio.create.editTitle" : "common:studio.create.title")}
      </DialogTitle>
      <form className={styles.form} onSubmit={submit}>
        <label>
          {t("common:studio.create.nameLabel")}
          <TextInput
            autoFocus
            autoComplete="off"
            placeholder={t("common:studio.create.namePlaceholder")}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </label>
        <label>
          {t("common:studio.create.goalLabel")} <small>{t("common:studio.create.optional")}</small>
          <TextArea
            rows={4}
            placeholder={t("common:studio.create.goalPlaceholder")}
            value={description}
            onChange={(event) => setDescription(event.target.value)}
          />
        </label>
        {!editing && (
          <details>
            <summary>{t("common:studio.create.advanced")}</summary>
            <p>{t("common:studio.create.useExistingHint")}</p>
            <div className={styles.folder}>
              {folder && <PathLine path={folder} />}
              <Button onClick={folder ? () => setFolder(null) : chooseFolder}>
                {t(folder ? "common:studio.create.clearFolder" : "common:studio.create.browse")}
              </Button>
            </div>
          </details>
        )}
        {error && (
          <ErrorText>{t(`common:studio.create.errors.${error === "BUSY" ? "IO_ERROR" : error}`)}</ErrorText>
        )}
        <DialogButtons className={styles.buttons}>
          <Button onClick={onClose}>{t("common:studio.create.cancel")}</Button>
          <Button type="submit" variant="primary" disabled={!canSubmit}>
            {t(`common:studio.create.${editing ? "save" : folder ? "submitAdopt" : "submit"}`)}
          </Button>
        </DialogButtons>
      </form>
    </Dialog>
  );
}
