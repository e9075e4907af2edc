import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { useAnswerFocus } from "../answering/useAnswerFocus";
import { PermissionButton } from "./PermissionButton";
import styles from "./PermissionShell.module.css";

interface PermissionShellProps {
  children: ReactNode;
  /** the call affects something outside the project, or can do harm */
  isExternal?: boolean;
  /** called after the user could give a reason */
  onDeny(reason?: string): void;
  onApprove(): void;
  onAlwaysAllow(): void;
  extraButtons?: ReactNode;
  /** puts the content into a padded area */
  wrapContent?: boolean;
  testId?: string;
  alwaysAllowWrapperTestId?: string;
  hideAlwaysAllow?: boolean;
}

/** The frame around every request for consent. */
export function PermissionShell({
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
  const [isDenying, setDenying] = useState(false);
  const frame = useRef<HTMLDivElement>(null);
  const label = t("chat:subagent.permission.required");
  const { leadBack, announcement } = useAnswerFocus(frame, '[data-variant^="yes"]', label);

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
      {isDenying ? (
        <DenialForm
          onCancel={() => setDenying(false)}
          onSubmit={(reason) => {
            setDenying(false);
            onDeny(reason);
          }}
        />
      ) : (
        <div className={styles.buttons}>
          <PermissionButton variant="no" data-testid="permission-deny" onClick={() => setDenying(true)}>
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

function DenialForm({ onCancel, onSubmit }: { onCancel(): void; onSubmit(reason?: string): void }) {
  const { t } = useTranslation();
  const [reason, setReason] = useState("");
  const submit = () => onSubmit(reason.trim() || undefined);
  return (
    <div className={styles.buttons}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just opened this field
        autoFocus
        className={styles.reason}
        data-testid="denial-reason-input"
        placeholder={t("chat:permission.denialReasonPlaceholder")}
        aria-label={t("chat:permission.denialReasonPlaceholder")}
        maxLength={LONGEST_REASON}
        value={reason}
        onChange={(event) => setReason(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === "Enter" && !event.nativeEvent.isComposing) submit();
          else if (event.key === "Escape") onCancel();
          else return;
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      <PermissionButton variant="outline" data-allows="nothing" onClick={onCancel}>
        {t("common:buttons.cancel")}
      </PermissionButton>
      <PermissionButton variant="no" onClick={submit}>
        {t("chat:permission.submitDenial")}
      </PermissionButton>
    </div>
  );
}
