/*
 * Renders strings as rows with a remove button, and a field below them for adding one. It keeps
 * only the typed text and the latest error. The entries belong to the parent, which hears of
 * changes through `onAdd` and `onRemove` and passes the new list back in. The typed text goes to
 * `onAdd` untrimmed, and a reason returned from there is shown for a short while.
 */
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "../../i18n";
import { Button, CloseIcon, InlineResultLine, Input, isCommitEnterKey, SettingDescription } from "../../kit";
import styles from "./PermissionList.module.css";

interface PermissionListProps {
  /**
   * Shown in the given order. Each string is also its row's React key, so the entries have to be
   * distinct.
   */
  entries: readonly string[];
  emptyText: string;
  placeholder: string;
  note?: string;
  /** shown after an entry */
  badge?: (entry: string) => ReactNode;
  /** the tooltip of an entry's remove button */
  removeTitle: (entry: string) => string;
  /**
   * Without it, every entry can be removed. An entry it rejects keeps its button, marked as
   * `aria-disabled`, so the tooltip can still say why, but a click does nothing.
   */
  canRemove?: (entry: string) => boolean;
  onRemove: (entry: string) => void;
  /** returns the reason if the text can't be added */
  onAdd: (text: string) => string | undefined;
}

const ERROR_MS = 2000;

/** A list of what the agent may use without asking, with a field to add more. */
export function PermissionList({
  entries,
  emptyText,
  placeholder,
  note,
  badge,
  removeTitle,
  canRemove = () => true,
  onRemove,
  onAdd,
}: PermissionListProps) {
  const { t } = useTranslation();
  const [text, setText] = useState("");
  // An object instead of a bare string, so that the same reason given twice is a new value and
  // restarts the timer.
  const [error, setError] = useState<{ reason: string }>();

  useEffect(() => {
    if (!error) return;
    const timer = setTimeout(() => setError(undefined), ERROR_MS);
    // Without this, the timer of an earlier error would take a newer one away too soon.
    return () => clearTimeout(timer);
  }, [error]);

  const add = () => {
    // The Enter key gets here even when the button is disabled because of blank text.
    if (!text.trim()) return;
    const reason = onAdd(text);
    // A refused text stays in the field, where the user can correct it. Only an accepted one is
    // cleared.
    if (reason) setError({ reason });
    else setText("");
  };

  return (
    <>
      <ul className={styles.list}>
        {entries.length === 0 && <li className={styles.empty}>{emptyText}</li>}
        {entries.map((entry) => (
          <li key={entry} className={styles.entry}>
            <span className={styles.text}>
              {entry} {badge?.(entry)}
            </span>
            <button
              type="button"
              className={styles.remove}
              title={removeTitle(entry)}
              aria-label={`${removeTitle(entry)}: ${entry}`}
              aria-disabled={!canRemove(entry)}
              onClick={() => canRemove(entry) && onRemove(entry)}
            >
              <CloseIcon size={14} />
            </button>
          </li>
        ))}
      </ul>
      <div className={styles.adding}>
        <Input
          value={text}
          placeholder={placeholder}
          aria-label={placeholder}
          className={styles.field}
          spellCheck={false}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (isCommitEnterKey(event)) add();
          }}
        />
        <Button disabled={!text.trim()} onClick={add}>
          {t("common:buttons.add")}
        </Button>
      </div>
      {error && (
        <InlineResultLine tone="error" className={styles.error}>
          {error.reason}
        </InlineResultLine>
      )}
      {note && <SettingDescription>{note}</SettingDescription>}
    </>
  );
}
