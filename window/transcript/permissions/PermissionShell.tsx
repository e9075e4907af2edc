/*
 * Frames a request with its answer buttons and, after No, swaps them for a form that asks for a
 * reason. No doesn't deny yet: it only opens the form, and `onDeny` runs when the form is
 * submitted. Whether the form is open and what it contains is one value, `reason`, kept both in
 * state and in a map that outlives the component. Yes and "Always Allow" go straight to the
 * caller.
 */
import { type ReactNode, useRef, useState } from "react";
import { keepOverReload } from "../../core";
import { useTranslation } from "../../i18n";
import { AnswerField } from "../answering/AnswerField";
import { useAnswerFocus } from "../answering/useAnswerFocus";
import { PermissionButton } from "./PermissionButton";
import styles from "./PermissionShell.module.css";

interface PermissionShellProps {
  callId: string;
  children: ReactNode;
  /** the call affects something outside the project, or can do harm */
  isExternal?: boolean;
  /** called after the user could give a reason */
  onDeny(reason?: string): void;
  onApprove(): void;
  /**
   * Not called while `hideAlwaysAllow` is set, because the button is then left out.
   */
  onAlwaysAllow(): void;
  extraButtons?: ReactNode;
  /** puts the content into a padded area */
  wrapContent?: boolean;
  testId?: string;
  alwaysAllowWrapperTestId?: string;
  hideAlwaysAllow?: boolean;
}

/** The reasons that the user has begun to write, by the id of the call. They outlive the frame and a reload. */
const begunReasons: Map<string, string> = new Map(keepOverReload("denialReasons", () => [...begunReasons]));

/** The frame around every request for consent. */
export function PermissionShell({
  callId,
  children,
  isExternal = false,
  onDeny,
  onApprove,
  onAlwaysAllow,
  extraButtons,
  wrapContent = true,
  testId,
  alwaysAllowWrapperTestId,
  hideAlwaysAllow = false,
}: PermissionShellProps) {
  const { t } = useTranslation();
  // Undefined means the form is closed; an empty string means it is open with nothing written. The
  // map is read only on mount, so a frame must not be reused for another call: give each call its
  // own instance.
  const [reason, setReason] = useState(() => begunReasons.get(callId));
  const frame = useRef<HTMLDivElement>(null);
  const label = t("chat:subagent.permission.required");
  // The selector matches the reason field while the form is open, otherwise the yes button as
  // "yes" or "yes-warning". Renaming those variants would break it.
  const { leadBack, announcement } = useAnswerFocus(frame, 'textarea, [data-variant^="yes"]', label);

  // Changes the map and the state together. The state redraws the form, and the map brings it back
  // after a remount; with only one of them updated, a cancelled reason could reappear or a begun
  // one be lost.
  const write = (text: string | undefined) => {
    if (text === undefined) begunReasons.delete(callId);
    else begunReasons.set(callId, text);
    setReason(text);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div
      ref={frame}
      role="group"
      data-asks
      aria-label={label}
      onKeyDownCapture={leadBack}
      className={styles.shell}
      data-external={isExternal || undefined}
      data-testid={testId}
    >
      {announcement}
      {wrapContent ? <div className={styles.content}>{children}</div> : children}
      {reason !== undefined ? (
        <DenialForm
          reason={reason}
          onWrite={write}
          onCancel={() => write(undefined)}
          onSubmit={() => {
            // Forgets the draft before answering, so that the form doesn't reopen for a settled
            // call. `reason` still holds the text of this render, so the next line can send it.
            write(undefined);
            // Blank input counts as no reason: "  " becomes undefined, and " too risky " becomes
            // "too risky".
            onDeny(reason.trim() || undefined);
          }}
        />
      ) : (
        <div className={styles.buttons}>
          <PermissionButton variant="no" data-testid="permission-deny" onClick={() => write("")}>
            {t("common:buttons.no")}
          </PermissionButton>
          <PermissionButton
            variant={isExternal ? "yes-warning" : "yes"}
            data-testid="permission-allow-once"
            onClick={onApprove}
          >
            {t("common:buttons.yes")}
          </PermissionButton>
          {extraButtons}
          {!hideAlwaysAllow && (
            <span className={styles.end} data-testid={alwaysAllowWrapperTestId}>
              <PermissionButton
                variant={isExternal ? "outline-warning" : "outline"}
                data-testid="permission-allow-all"
                onClick={onAlwaysAllow}
              >
                {t("chat:permission.alwaysAllow")}
              </PermissionButton>
            </span>
          )}
        </div>
      )}
    </div>
  );
}

const LONGEST_REASON = 500;

interface DenialFormProps {
  reason: string;
  onWrite(reason: string): void;
  onCancel(): void;
  onSubmit(): void;
}

/**
 * Keeps no text of its own: each change goes up through `onWrite`, which also stores the draft.
 */
function DenialForm({ reason, onWrite, onCancel, onSubmit }: DenialFormProps) {
  const { t } = useTranslation();
  return (
    <div className={styles.buttons}>
      <AnswerField
        autoFocus
        data-testid="denial-reason-input"
        placeholder={t("chat:permission.denialReasonPlaceholder")}
        aria-label={t("chat:permission.denialReasonPlaceholder")}
        maxLength={LONGEST_REASON}
        value={reason}
        onChange={(event) => onWrite(event.target.value)}
        onEnter={onSubmit}
        onKeyDown={(event) => {
          // Escape closes only this form and drops the draft. Stopping the event keeps it from
          // bubble handlers further out, which could take Escape as their own; the frame's capture
          // handler has already run by then.
          if (event.key !== "Escape") return;
          event.preventDefault();
          event.stopPropagation();
          onCancel();
        }}
      />
      <PermissionButton variant="outline" data-allows="nothing" onClick={onCancel}>
        {t("common:buttons.cancel")}
      </PermissionButton>
      <PermissionButton variant="no" onClick={onSubmit}>
        {t("chat:permission.submitDenial")}
      </PermissionButton>
    </div>
  );
}
