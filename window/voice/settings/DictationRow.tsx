/*
 * Shows one dictation as a row with its time, length, status and text. The row keeps no state:
 * selecting and copying are passed to the parent, which hands back `isSelected` and `isCopied`.
 * Only transcribing again goes straight to the host.
 */
import type { DictationHistoryEntry } from "../../../contract";
import { formatDateTime, formatTime, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./DictationHistory.module.css";

const TEXTS = "settings:voice.dictationHistory";

interface DictationRowProps {
  entry: DictationHistoryEntry;
  isSelected: boolean;
  isCopied: boolean;
  /**
   * Receives the new state of the checkbox, not a request to toggle it.
   */
  onSelect(isSelected: boolean): void;
  onCopy(): void;
}

/**
 * Transcribing again is offered only for a failed entry that has an audio path, and copying only
 * if there is text. The length is rounded to whole seconds: 1499 ms is shown as 1, and 1500 ms as
 * 2.
 */
export function DictationRow({ entry, isSelected, isCopied, onSelect, onCopy }: DictationRowProps) {
  const { t } = useTranslation();
  const { id, startedAt, durationMs, status, transcript, audioPath } = entry;
  const start = new Date(startedAt);
  return (
    <li className={styles.row}>
      <input
        type="checkbox"
        aria-label={t(`${TEXTS}.selectRow`)}
        checked={isSelected}
        onChange={(event) => onSelect(event.target.checked)}
      />
      <time className={styles.figure} dateTime={startedAt} title={formatDateTime(start)}>
        {formatTime(start)}
      </time>
      <span className={styles.figure}>
        {t(`${TEXTS}.durationSeconds`, { seconds: Math.round(durationMs / 1000) })}
      </span>
      <span className={styles.status} data-status={status}>
        {t(`${TEXTS}.status.${status}`)}
      </span>
      <span className={styles.transcript} title={transcript}>
        {transcript || "—"}
      </span>
      <span className={styles.actions}>
        {status === "failed" && audioPath && (
          <Button
            variant="quiet"
            onClick={() => window.hostAPI.dictationHistory.reTranscribe(id).catch(() => {})}
          >
            {t(`${TEXTS}.retranscribe`)}
          </Button>
        )}
        <Button variant="quiet" disabled={!transcript} onClick={onCopy}>
          {t(isCopied ? `${TEXTS}.copied` : `${TEXTS}.copy`)}
        </Button>
      </span>
    </li>
  );
}
