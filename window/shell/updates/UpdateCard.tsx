/*
 * Draws the state of an update into `document.body`, as a full card or, while the update is
 * pending and collapsed, as a button with just an icon. `PHASES` gives the heading, the icon and
 * whether the update is pending; `Body` and `Actions` choose the middle and the buttons by the
 * same phase. The card holds no update state of its own: clicks go to the callbacks in the props,
 * and the owner passes the new state back in. Since such a change can remove the button that was
 * just pressed, `useKeptFocus` catches the focus.
 */
import { useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { type TextKey, useTranslation } from "../../i18n";
import {
  Button,
  CheckIcon,
  CloseIcon,
  DownloadIcon,
  type Icon,
  IconButton,
  ProgressBar,
  RefreshIcon,
} from "../../kit";
import type { UpdateState } from "./updateState";
import styles from "./updates.module.css";

/**
 * Includes the whole `UpdateState`, so the owner can spread its state into the props.
 */
interface UpdateCardProps extends UpdateState {
  /**
   * Used for the first download and also for the retry after an error.
   */
  onDownload(): void;
  onRestart(): void;
  /** shrinks the card to a small button, or expands it again */
  onCollapse(): void;
  onClose(): void;
}

/** The card of a pending update can be shrunk, but not closed. */
const PHASES: Record<UpdateState["phase"], { kicker: TextKey; Mark: Icon; isPending: boolean }> = {
  available: { kicker: "settings:updateCard.available.kicker", Mark: RefreshIcon, isPending: true },
  downloading: { kicker: "settings:updateCard.downloading", Mark: DownloadIcon, isPending: true },
  ready: { kicker: "settings:updateCard.ready.kicker", Mark: CheckIcon, isPending: true },
  "up-to-date": { kicker: "settings:updateCard.upToDate.kicker", Mark: CheckIcon, isPending: false },
  error: { kicker: "settings:updateCard.error.kicker", Mark: CloseIcon, isPending: false },
};

/**
 * Sizes count in steps of 1024, so 5,242,880 bytes become "5.0 MB".
 */
const MB = 1024 * 1024;
/**
 * Never shows plain bytes. The download speed uses it directly, so 300 bytes a second read as "0
 * KB/s".
 */
const inKbOrMb = (bytes: number) =>
  bytes < MB ? `${(bytes / 1024).toFixed(0)} KB` : `${(bytes / MB).toFixed(1)} MB`;
/**
 * Adds the plain bytes for small amounts: 800 gives "800 B", and 2048 gives "2 KB".
 */
const formatByteSize = (bytes: number) => (bytes < 1024 ? `${bytes} B` : inKbOrMb(bytes));

export function UpdateCard(props: UpdateCardProps) {
  const { phase, version, progress, collapsed, onCollapse, onClose } = props;
  // Has to run on each render, because it notes where the focus is before the card changes.
  const dock = useKeptFocus();
  const { t } = useTranslation();
  // `isPending` decides two things below. Just a pending update can appear as the small button, so
  // an error is shown in full even if `collapsed` is set. And the cross in the header shrinks a
  // pending card but closes any other.
  const { kicker, Mark, isPending } = PHASES[phase];
  // Until the first progress report arrives there is no percentage, and the text says 0%. After
  // that, 41.6 is shown as 42%.
  const text = phase === "downloading" ? `${t(kicker)} · ${Math.round(progress?.percent ?? 0)}%` : t(kicker);
  // The small button has no visible text, so this serves as both its tooltip and its accessible
  // name.
  const pillText = version ? `${text} · v${version}` : text;
  return createPortal(
    <div ref={dock} className={styles.dock} data-testid="update-card-dock">
      {collapsed && isPending ? (
        <button
          type="button"
          className={styles.pill}
          data-testid="update-card-pill"
          title={pillText}
          aria-label={pillText}
          onClick={onCollapse}
        >
          <Mark />
        </button>
      ) : (
        <section className={styles.card} aria-label={t("settings:updateCard.available.kicker")}>
          <header className={styles.head}>
            <span className={styles.mark} data-filled={Mark === CheckIcon || undefined}>
              <Mark />
            </span>
            <div className={styles.names}>
              <div className={styles.kicker}>{text}</div>
              <strong>Vantre</strong> {version && <span className={styles.chip}>v{version}</span>}
            </div>
            <IconButton
              icon={CloseIcon}
              label={t("settings:updateCard.dismiss")}
              onClick={isPending ? onCollapse : onClose}
            />
          </header>
          <Body {...props} />
          <footer className={styles.foot}>
            <Actions {...props} />
          </footer>
        </section>
      )}
    </div>,
    document.body,
  );
}

/** Keeps the focus inside when a button disappears because the card changes. */
function useKeptFocus() {
  const dock = useRef<HTMLDivElement>(null);
  // Read during rendering, while the old buttons are still in the document. After the change it
  // would be too late: the browser moves the focus to the body when the focused element is
  // removed. On the first render there is no element yet, and the value is undefined.
  const hadFocus = dock.current?.contains(document.activeElement);
  // Has no dependency list, so it runs after every render. The focus moves to the first button in
  // the dock if it was inside before and has now fallen back to the body; a focus that still sits
  // on some element is left alone.
  useLayoutEffect(() => {
    if (hadFocus && document.activeElement === document.body) dock.current?.querySelector("button")?.focus();
  });
  return dock;
}

/**
 * The phases "ready" and "up-to-date" have no middle part; heading and buttons are enough there.
 */
function Body({ phase, releaseNotes, progress, error }: UpdateState) {
  const { t } = useTranslation();
  // Notes made up of nothing but spaces count as missing and get the substitute text; the same
  // goes for the error message below.
  if (phase === "available")
    return (
      <div data-testid="update-card-notes">
        <div className={styles.kicker}>{t("settings:updateCard.available.whatsNew")}</div>
        <p className={styles.text}>{releaseNotes?.trim() || t("settings:updateCard.notesUnavailable")}</p>
      </div>
    );
  if (phase === "error")
    return (
      <p role="alert" className={styles.text} data-testid="update-card-error">
        {error?.trim() || t("settings:updateCard.error.body")}
      </p>
    );
  if (phase !== "downloading") return null;
  // The bar is there from the start at 0, while the amounts wait for the first progress report.
  return (
    <>
      <ProgressBar label={t("settings:updateCard.downloading")} percent={progress?.percent ?? 0} />
      {progress && (
        <div className={styles.amounts}>
          <span>{`${formatByteSize(progress.transferred)} / ${formatByteSize(progress.total)}`}</span>
          <span>{`${inKbOrMb(progress.bytesPerSecond)}/s`}</span>
        </div>
      )}
    </>
  );
}

/**
 * The buttons that put a pending update aside call `onCollapse`, so the small button stays as a
 * way back. `onClose` appears just in the two phases that are over.
 */
function Actions({ phase, onDownload, onRestart, onCollapse, onClose }: UpdateCardProps) {
  const { t } = useTranslation();
  switch (phase) {
    case "available":
      return (
        <>
          <Button variant="primary" data-testid="update-card-download" onClick={onDownload}>
            <DownloadIcon size={14} />
            {t("settings:updateCard.download")}
          </Button>
          <Button onClick={onCollapse}>{t("settings:updateCard.later")}</Button>
        </>
      );
    case "downloading":
      // The download goes on while the card is shrunk.
      return <Button onClick={onCollapse}>{t("settings:updateCard.hide")}</Button>;
    case "ready":
      return (
        <Button variant="primary" data-testid="update-card-restart" onClick={onRestart}>
          <RefreshIcon size={14} />
          {t("settings:updateCard.restart")}
        </Button>
      );
    case "up-to-date":
      return (
        <Button variant="primary" onClick={onClose}>
          {t("common:buttons.ok")}
        </Button>
      );
    // The retry starts the download again through the same callback as the first attempt.
    case "error":
      return (
        <>
          <Button variant="primary" data-testid="update-card-retry" onClick={onDownload}>
            <DownloadIcon size={14} />
            {t("settings:updateCard.error.retry")}
          </Button>
          <Button onClick={onClose}>{t("common:buttons.ok")}</Button>
        </>
      );
  }
}
