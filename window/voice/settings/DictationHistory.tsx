/*
 * Lists past dictations in the settings, where they can be selected, copied and deleted. The
 * entries come from the host and are loaded again whenever it reports a change, so a deletion
 * doesn't edit the list here. The selection is stored as ids and matched with the current entries
 * at each render. Deleting takes two steps: a button sets `asked`, which opens the confirmation,
 * and only its confirming button calls `remove`.
 */
import { useEffect, useState } from "react";
import type { DictationDeleteResult, DictationHistoryEntry } from "../../../contract";
import { getHostErrorMessage, useGlobalDictationShortcut } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  ConfirmModal,
  copyText,
  InlineResultLine,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingTitle,
  useCopied,
} from "../../kit";
import styles from "./DictationHistory.module.css";
import { DictationRow } from "./DictationRow";
import { formatShortcut, IS_MAC } from "./shortcutLabels";

const TEXTS = "settings:voice.dictationHistory";
/** used instead of an entry's id for the button that copies the selection */
const SELECTION = "";

/** newest first */
function useEntries(): DictationHistoryEntry[] {
  const [entries, setEntries] = useState<DictationHistoryEntry[]>([]);
  // Loads the whole list at the start and after each change. If loading fails, the list is shown
  // as empty. What `onChanged` returns is used as the effect's cleanup.
  useEffect(() => {
    const { list, onChanged } = window.hostAPI.dictationHistory;
    const load = () =>
      list().then(
        (all) => setEntries(all.toSorted((a, b) => Date.parse(b.startedAt) - Date.parse(a.startedAt))),
        () => setEntries([]),
      );
    void load();
    return onChanged(load);
  }, []);
  return entries;
}

export function DictationHistory() {
  const { t } = useTranslation();
  const entries = useEntries();
  const shortcut = formatShortcut(useGlobalDictationShortcut(), IS_MAC);
  const [selectedIds, setSelectedIds] = useState<string[]>([]);
  const [isCopied, setCopied] = useCopied();
  // `useCopied` only tells that something was copied. This tells which button shows it.
  const [copiedId, setCopiedId] = useState(SELECTION);
  // Which deletion the user is being asked to confirm. Without a value, no dialog is open.
  const [asked, setAsked] = useState<"all" | "selected">();
  // Is "running" until the host answers, which disables the buttons for deleting. Afterwards it
  // holds the result shown below the list.
  const [deletion, setDeletion] = useState<DictationDeleteResult | "running">();
  // Ids of entries that no longer exist may remain in `selectedIds`, so counts and actions use
  // this list instead. If 3 are selected and 1 of them disappears, `count` is 2.
  const selected = entries.filter(({ id }) => selectedIds.includes(id));
  const count = selected.length;
  const isDeleting = deletion === "running";

  // Joins the texts in the order given. The list is newest first, so the button for the selection
  // passes it reversed, and the copied text reads from oldest to newest.
  function copy(id: string, copied: DictationHistoryEntry[]): void {
    // An empty array in `flatMap` adds nothing, so entries without a transcript leave no double
    // spaces: "one", none and "two" give "one two".
    const text = copied.flatMap(({ transcript }) => transcript || []).join(" ");
    if (!text) return;
    setCopiedId(id);
    copyText(text).then(
      () => setCopied(true),
      () => setCopied(false),
    );
  }

  function remove(): void {
    // Without ids, the host is asked to delete everything. The choice has to be made from `asked`
    // as it was when the dialog was confirmed.
    const ids = asked === "all" ? undefined : selected.map(({ id }) => id);
    setAsked(undefined);
    setDeletion("running");
    window.hostAPI.dictationHistory
      .deleteEntries(ids)
      .then(setDeletion, (error) =>
        setDeletion({ ok: false, deleted: 0, kept: 0, error: getHostErrorMessage(error) }),
      );
  }

  return (
    <SettingContainer id="setting-dictation-history">
      <SettingTitle>{t(`${TEXTS}.title`)}</SettingTitle>
      <SettingInfo>{t(`${TEXTS}.description`)}</SettingInfo>
      {entries.length === 0 ? (
        <SettingDescription>
          {t(shortcut ? `${TEXTS}.empty` : `${TEXTS}.emptyUnset`, { shortcut })}
        </SettingDescription>
      ) : (
        <>
          <div className={styles.header}>
            <input
              type="checkbox"
              aria-label={t(`${TEXTS}.selectAll`)}
              checked={count === entries.length}
              ref={(box) => {
                // React has no attribute for this state, so it's set on the element. The function
                // is new at each render, so React calls it again each time, also with null for the
                // old one. With 2 of 5 entries selected, the box is indeterminate. With 5 of 5
                // it's checked.
                if (box) box.indeterminate = count > 0 && count < entries.length;
              }}
              onChange={() => setSelectedIds(count === entries.length ? [] : entries.map(({ id }) => id))}
            />
            <Button disabled={count === 0} onClick={() => copy(SELECTION, selected.toReversed())}>
              {isCopied && copiedId === SELECTION
                ? t(`${TEXTS}.copied`)
                : t(`${TEXTS}.copySelected`, { count })}
            </Button>
            <Button disabled={count === 0 || isDeleting} onClick={() => setAsked("selected")}>
              {t(`${TEXTS}.deleteSelected`, { count })}
            </Button>
            <Button className={styles.clear} disabled={isDeleting} onClick={() => setAsked("all")}>
              {t(`${TEXTS}.clearHistory`)}
            </Button>
          </div>
          <ul className={styles.list}>
            {entries.map((entry) => (
              <DictationRow
                key={entry.id}
                entry={entry}
                isSelected={selectedIds.includes(entry.id)}
                isCopied={isCopied && copiedId === entry.id}
                onSelect={(isOn) =>
                  setSelectedIds(
                    isOn ? [...selectedIds, entry.id] : selectedIds.filter((id) => id !== entry.id),
                  )
                }
                onCopy={() => copy(entry.id, [entry])}
              />
            ))}
          </ul>
        </>
      )}
      {deletion && !isDeleting && <DeletionResult {...deletion} />}
      {asked && (
        <ConfirmModal
          tone="danger"
          title={
            asked === "all" ? t(`${TEXTS}.confirm.clearTitle`) : t(`${TEXTS}.confirm.deleteTitle`, { count })
          }
          onCancel={() => setAsked(undefined)}
          actions={
            <>
              <Button autoFocus onClick={() => setAsked(undefined)}>
                {t(`${TEXTS}.confirm.cancel`)}
              </Button>
              <Button variant="danger" onClick={remove}>
                {t(asked === "all" ? `${TEXTS}.confirm.confirmClear` : `${TEXTS}.confirm.confirmDelete`)}
              </Button>
            </>
          }
        >
          {t(asked === "all" ? `${TEXTS}.confirm.clearBody` : `${TEXTS}.confirm.deleteBody`)}
        </ConfirmModal>
      )}
    </SettingContainer>
  );
}

/**
 * Kept entries are mentioned only next to deleted ones: 3 deleted and 2 kept give both texts, but
 * 0 deleted and 2 kept give only the text for none.
 */
function DeletionResult({ ok, deleted, kept, error }: DictationDeleteResult) {
  const { t } = useTranslation();
  if (!ok) return <InlineResultLine tone="error">{t(`${TEXTS}.result.error`, { error })}</InlineResultLine>;
  return (
    <InlineResultLine tone="success">
      {deleted === 0 ? t(`${TEXTS}.result.none`) : t(`${TEXTS}.result.success`, { count: deleted })}
      {deleted > 0 && kept > 0 && ` ${t(`${TEXTS}.result.kept`, { count: kept })}`}
    </InlineResultLine>
  );
}
