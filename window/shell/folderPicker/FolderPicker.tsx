/*
 * Shows a dialog in which the user browses the host's folders and picks a folder or files. Clicks
 * on folders, the parent button and Enter go through `go`, which requests a listing and then
 * writes the path from the answer into the field; typing goes through `type`, which changes the
 * field first and requests the listing quietly. Both use `show` of `useFolderListing`, which keeps
 * the last good listing and drops outdated answers. Files are collected in `chosen`, and `open` or
 * `pick` hands the result to `onPick`.
 */
import { type FormEvent, useCallback, useEffect, useId, useRef, useState } from "react";
import type { FileChoice, FolderFailure, FolderListing } from "../../../contract";
import { getErrorMessage } from "../../core";
import { localizeHostText, useTranslation } from "../../i18n";
import {
  ArrowUpIcon,
  Button,
  CheckIcon,
  Dialog,
  DialogButtons,
  DialogTitle,
  ErrorText,
  FileIcon,
  FolderIcon,
  IconButton,
  TextInput,
} from "../../kit";
import styles from "./FolderPicker.module.css";

interface FolderPickerProps {
  /** if set, the user picks files instead of a folder */
  files?: FileChoice;
  /**
   * A string is a picked folder. An array holds picked files, even if there is just one.
   */
  onPick: (path: string | string[]) => void;
  onCancel: () => void;
}

export function FolderPicker({ files, onPick, onCancel }: FolderPickerProps) {
  const { t } = useTranslation();
  const titleId = useId();
  const { listing, failure, show } = useFolderListing(files);
  // Paths in the order in which they were chosen; the last one is the starting point of a range
  // with Shift. Showing another folder doesn't clear them, so with `several` the files can come
  // from different folders.
  const [chosen, setChosen] = useState<string[]>([]);
  // A click on a chosen file removes it. Without `several`, a newly chosen file replaces the
  // earlier one.
  const toggle = (path: string) =>
    setChosen(
      chosen.includes(path)
        ? chosen.filter((one) => one !== path)
        : [...(files?.several ? chosen : []), path],
    );
  /** Adds all files from the one chosen last to this one. */
  const chooseUpTo = (path: string) => {
    const paths = listing?.files?.map((file) => file.path) ?? [];
    // Sorting lets the range run upwards too: from "c" at 2 to "a" at 0 gives [0, 2]. With nothing
    // chosen yet, both ends are the clicked file. If the last chosen file is in another folder,
    // its index is -1, which sorts first and leads to adding just the clicked file.
    const [first, last] = [paths.indexOf(chosen.at(-1) ?? path), paths.indexOf(path)].sort((a, b) => a - b);
    // The end of `slice` is exclusive, hence the `+ 1`. The set drops files that were already
    // chosen and keeps the order of the others.
    setChosen([...new Set([...chosen, ...(first < 0 ? [path] : paths.slice(first, last + 1))])]);
  };
  // Runs on the second click of a double click, after the first one has toggled the file. Adding
  // the path again makes sure that it is included even if that first click removed it, and the set
  // prevents a duplicate.
  const pick = (path: string) => onPick([...new Set([...(files?.several ? chosen : []), path])]);
  const [typed, setTyped] = useState("");
  const list = useRef<HTMLUListElement>(null);
  const go = useCallback(
    async (path?: string) => {
      // Undefined means that the request failed or that a newer one has replaced it. The typed
      // text then stays as it is.
      const folder = await show(path);
      if (folder) setTyped(folder.path);
      return folder;
    },
    [show],
  );
  // Loads the start folder. `go` depends on `files` through `show`, so a new `files` object loads
  // the start folder again; callers should keep the same object between renders.
  useEffect(() => void go(files?.folder), [go, files]);
  /** The list follows the typed path as long as the folder exists. */
  const type = (path: string) => {
    // Set before the request so that the field keeps up with the keys. `go` isn't used here
    // because it would overwrite the text with the answer's path while the user types.
    setTyped(path);
    void show(path, true);
  };

  useEffect(() => {
    if (!listing) return;
    list.current?.scrollTo({ top: 0 });
    // The clicked folder had the focus and is no longer in the list.
    if (document.activeElement === document.body) list.current?.focus();
  }, [listing]);

  const tell = ({ path, reason, error }: Partial<FolderFailure>) => {
    // When files are picked, the missing path may have been meant as a file, so the message
    // differs from that for a missing folder. A failure without a reason shows its error text
    // instead.
    const row = reason === "missing" && files ? "nothingThere" : reason;
    return row ? t(`common:folderPicker.failure.${row}`, { path }) : localizeHostText(error ?? "");
  };
  const path = typed.trim();
  // Compares the path with and without one trailing separator: "/home/" matches the listing of
  // "/home", while the root "/" matches only in its unshortened form.
  const isShown = listing !== undefined && [path, path.replace(/[/\\]$/, "")].includes(listing.path);
  /** Enter first shows the typed folder. If that folder is already shown, Enter picks it. */
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form and load the page anew.
    event.preventDefault();
    // With `files`, Enter goes to `open` even if the path isn't shown yet, since the text can name
    // a file, which comes back as `named`.
    if (isShown || files) void open();
    else void go(typed);
  };
  // `isShown` is the value from before the request. With `files`, a typed path that leads to
  // another folder is therefore only shown, and a further call is needed to pick the chosen files;
  // a folder, by contrast, is picked as soon as it has loaded.
  const open = async () => {
    const folder = isShown ? listing : await go(typed);
    if (folder?.named) onPick([folder.named]);
    else if (folder && !files) onPick(folder.path);
    else if (isShown && chosen.length > 0) onPick(chosen);
  };

  return (
    <Dialog onCancel={onCancel} aria-labelledby={titleId} className={styles.box}>
      <DialogTitle id={titleId}>
        {t(`common:folderPicker.${!files ? "title" : files.several ? "filesTitle" : "fileTitle"}`)}
        {files?.extension && ` (${files.extension})`}
      </DialogTitle>
      <form className={styles.path} onSubmit={submit}>
        <IconButton
          icon={ArrowUpIcon}
          label={t("common:folderPicker.parent")}
          disabled={!listing?.parent}
          onClick={() => listing?.parent && void go(listing.parent)}
        />
        <TextInput
          autoFocus
          aria-label={t("common:folderPicker.path")}
          aria-invalid={failure !== undefined}
          className={styles.field}
          value={typed}
          spellCheck={false}
          onChange={(event) => type(event.target.value)}
        />
      </form>
      {failure && <ErrorText className={styles.error}>{tell(failure)}</ErrorText>}
      <ul ref={list} tabIndex={-1} className={styles.folders}>
        {listing?.folders.map(({ name, path }) => (
          <li key={path}>
            <button type="button" data-single-click className={styles.folder} onClick={() => void go(path)}>
              <FolderIcon />
              <span className={styles.name} title={name}>
                {name}
              </span>
            </button>
          </li>
        ))}
        {listing?.files?.map(({ name, path }) => (
          <li key={path}>
            <button
              type="button"
              className={styles.folder}
              aria-pressed={chosen.includes(path)}
              onClick={({ detail: count, shiftKey }) => {
                // `detail` is the number of clicks in quick succession, and 0 when the button is
                // pressed by keyboard, which toggles the file. Shift is tested first, so a fast
                // second click with Shift extends the choice and doesn't close the dialog.
                if (shiftKey && files?.several) chooseUpTo(path);
                else if (count === 2) pick(path);
                else toggle(path);
              }}
            >
              {chosen.includes(path) ? <CheckIcon /> : <FileIcon />}
              <span className={styles.name} title={name}>
                {name}
              </span>
            </button>
          </li>
        ))}
        {isShown && listing.folders.length === 0 && !listing.files?.length && !failure && (
          <li className={styles.note}>
            {t(files ? "common:folderPicker.noFiles" : "common:folderPicker.noFolders")}
          </li>
        )}
        {listing?.truncated && <li className={styles.note}>{t("common:folderPicker.truncated")}</li>}
      </ul>
      <DialogButtons>
        <Button onClick={onCancel}>{t("common:buttons.cancel")}</Button>
        <Button
          variant="primary"
          disabled={!typed.trim() || (files && isShown && chosen.length === 0)}
          onClick={() => void open()}
        >
          {t(files ? "common:folderPicker.choose" : "common:folderPicker.open")}
        </Button>
      </DialogButtons>
    </Dialog>
  );
}

/**
 * Holds the listing and the failure separately: after a failed request the previous listing stays
 * visible beside the message.
 */
function useFolderListing(files?: FileChoice) {
  const [listing, setListing] = useState<FolderListing>();
  const [failure, setFailure] = useState<Partial<FolderFailure>>();
  // Number of the newest request. It is a ref because a request in progress must see the current
  // value, and changing it needs no render.
  const latest = useRef(0);

  const show = useCallback(
    async (path?: string, isTyping = false): Promise<FolderListing | undefined> => {
      latest.current += 1;
      const request = latest.current;
      try {
        const answer = await window.hostAPI.folderPicker.list(path, files);
        // Answers can arrive out of order. If request 2 was sent while 1 was pending, the answer
        // to 1 finds `latest` at 2 and is dropped, so it can't replace the newer folder.
        if (request !== latest.current) return undefined;
        if ("error" in answer) {
          // A half-typed path often doesn't exist, so a refusal while typing removes the message
          // instead of showing one.
          setFailure(isTyping ? undefined : answer);
          return undefined;
        }
        setListing(answer);
        setFailure(undefined);
        return answer;
      } catch (error) {
        // The call itself failed, so there is no reason or path, only the text of the error. This
        // is shown during typing too, unless the request is outdated.
        if (request === latest.current) setFailure({ error: getErrorMessage(error) });
        return undefined;
      }
    },
    [files],
  );

  return { listing, failure, show };
}
