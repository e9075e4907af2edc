/*
 * Provides the two dialogs of the settings pages: a general frame with title, scrolling parts and
 * footer left to its caller, and a confirmation that runs an action. The frame keeps no state of
 * its own. The confirmation tracks whether its action is running and which error it ended with,
 * and closes itself only after success.
 */
import { type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { getHostErrorMessage } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, CloseIcon, ConfirmModal, Dialog as Frame, IconButton, Note, Stack } from "../../kit";
import styles from "./Dialog.module.css";
import { PageTitle } from "./parts";
import parts from "./parts.module.css";

interface DialogProps {
  title: string;
  subtitle?: ReactNode;
  /**
   * Names a class in the style sheet. Without it the dialog has only its basic class.
   */
  size?: "wide" | "reading" | "browser";
  footer?: ReactNode;
  children: ReactNode;
  onClose(): void;
  /** called for each key before the dialog handles it */
  onKey?(event: KeyboardEvent): void;
}

/** A dialog above the settings. Escape or a click outside closes only the dialog. */
export function Dialog({ title, subtitle, size, footer, children, onClose, onKey }: DialogProps) {
  const { t } = useTranslation();
  // Links the frame to its title, so that assistive technology announces the dialog by it. A
  // generated id keeps several open dialogs apart.
  const titleId = useId();
  return (
    <Frame
      onCancel={onClose}
      backdrop={{ onKeyDownCapture: onKey, className: styles.backdrop }}
      aria-labelledby={titleId}
      className={`${styles.dialog} ${size ? styles[size] : ""}`}
    >
      <div className={styles.header}>
        <div className={parts.grow}>
          <PageTitle id={titleId}>{title}</PageTitle>
          {subtitle}
        </div>
        <IconButton icon={CloseIcon} label={t("common:buttons.close")} onClick={onClose} />
      </div>
      <div className={styles.body}>{children}</div>
      {footer && <div className={styles.footer}>{footer}</div>}
    </Frame>
  );
}

interface ConfirmProps {
  title: string;
  children: ReactNode;
  label: string;
  /**
   * Shown on the button while `run` is pending. Defaults to `label`.
   */
  busyLabel?: string;
  variant?: "primary" | "danger";
  /** if this fails, the dialog shows the error and stays open */
  run(): Promise<unknown> | undefined;
  /**
   * Called on cancelling and also after `run` succeeded, so it can't tell the two apart.
   */
  onClose(): void;
}

export function Confirm({
  title,
  children,
  label,
  busyLabel = label,
  variant = "danger",
  run,
  onClose,
}: ConfirmProps) {
  const { t } = useTranslation();
  const [state, setState] = useState<{ busy?: boolean; error?: string }>({});
  const confirm = async () => {
    // Replaces the whole state, so the error of an earlier attempt disappears when the user tries
    // again.
    setState({ busy: true });
    try {
      // `run` may return undefined if there's nothing to wait for; `await` then simply continues.
      await run();
      // The state stays busy here: the owner is expected to take the dialog away in `onClose`.
      onClose();
    } catch (error) {
      // Leaving out `busy` enables the buttons again, so the user can retry or cancel.
      setState({ error: getHostErrorMessage(error) });
    }
  };
  return (
    <ConfirmModal
      title={title}
      onCancel={onClose}
      actions={
        <>
          <Button autoFocus disabled={state.busy} onClick={onClose}>
            {t("common:buttons.cancel")}
          </Button>
          <Button variant={variant} busy={state.busy} onClick={confirm}>
            {state.busy ? busyLabel : label}
          </Button>
        </>
      }
    >
      <Stack>
        <div>{children}</div>
        {state.error && <Note>{state.error}</Note>}
      </Stack>
    </ConfirmModal>
  );
}
