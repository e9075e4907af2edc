import { type FormEvent, useCallback, useEffect, useId, useRef, useState } from "react";
import type { FolderListing } from "../../../contract";
import { getErrorMessage } from "../../core";
import { useTranslation } from "../../i18n";
import {
  ArrowUpIcon,
  Button,
  FolderIcon,
  IconButton,
  ModalButtons,
  ModalContent,
  ModalPortal,
  ModalTitle,
} from "../../kit";
import styles from "./FolderPicker.module.css";

interface FolderPickerProps {
  onPick: (path: string) => void;
  onCancel: () => void;
}

export function FolderPicker({ onPick, onCancel }: FolderPickerProps) {
  const { t } = useTranslation();
  const titleId = useId();
  const { listing, error, show } = useFolderListing();
  const [typed, setTyped] = useState("");
  const list = useRef<HTMLUListElement>(null);

  useEffect(() => {
    setTyped(listing?.path ?? "");
    list.current?.scrollTo({ top: 0 });
    // The folder that was pressed, and had the focus, is gone from the list.
    if (document.activeElement === document.body) list.current?.focus();
  }, [listing]);

  const isShown = listing !== undefined && typed.trim() === listing.path;
  /** Enter goes to the typed folder first, and opens the one that is shown. */
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (isShown) onPick(listing.path);
    else void show(typed);
  };
  const open = async () => {
    const folder = isShown ? listing : await show(typed);
    if (folder) onPick(folder.path);
  };

  return (
    <ModalPortal onCancel={onCancel}>
      <ModalContent role="dialog" aria-modal="true" aria-labelledby={titleId} className={styles.box}>
        <ModalTitle id={titleId}>{t("common:folderPicker.title")}</ModalTitle>
        <form className={styles.path} onSubmit={submit}>
          <IconButton
            icon={ArrowUpIcon}
            label={t("common:folderPicker.parent")}
            disabled={!listing?.parent}
            onClick={() => listing?.parent && void show(listing.parent)}
          />
          <input
            // biome-ignore lint/a11y/noAutofocus: the dialog was opened to choose a path
            autoFocus
            aria-label={t("common:folderPicker.path")}
            aria-invalid={error !== undefined}
            className={styles.field}
            value={typed}
            spellCheck={false}
            onChange={(event) => setTyped(event.target.value)}
          />
        </form>
        {error !== undefined && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        <ul ref={list} tabIndex={-1} className={styles.folders}>
          {listing?.folders.map(({ name, path }) => (
            <li key={path}>
              <button type="button" className={styles.folder} onClick={() => void show(path)}>
                <FolderIcon />
                <span className={styles.name}>{name}</span>
              </button>
            </li>
          ))}
          {listing?.folders.length === 0 && error === undefined && (
            <li className={styles.note}>{t("common:folderPicker.noFolders")}</li>
          )}
          {listing?.truncated && <li className={styles.note}>{t("common:folderPicker.truncated")}</li>}
        </ul>
        <ModalButtons>
          <Button onClick={onCancel}>{t("common:buttons.cancel")}</Button>
          <Button variant="primary" disabled={!typed.trim()} onClick={() => void open()}>
            {t("common:folderPicker.open")}
          </Button>
        </ModalButtons>
      </ModalContent>
    </ModalPortal>
  );
}

function useFolderListing() {
  const [listing, setListing] = useState<FolderListing>();
  const [error, setError] = useState<string>();
  const latest = useRef(0);

  const show = useCallback(async (path?: string): Promise<FolderListing | undefined> => {
    latest.current += 1;
    const request = latest.current;
    try {
      const answer = await window.hostAPI.folderPicker.list(path);
      if (request !== latest.current) return undefined;
      if ("error" in answer) {
        setError(answer.error);
        return undefined;
      }
      setListing(answer);
      setError(undefined);
      return answer;
    } catch (failure) {
      if (request === latest.current) setError(getErrorMessage(failure));
      return undefined;
    }
  }, []);

  useEffect(() => void show(), [show]);
  return { listing, error, show };
}
