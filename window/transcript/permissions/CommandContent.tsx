import type { PermissionInfo } from "../../../contract";
import { useTranslation } from "../../i18n";
import { hidesPartOfCommand, tokenizeCommandForPermission } from "./commandTokens";
import styles from "./PermissionContent.module.css";

interface CommandContentProps {
  info: Extract<PermissionInfo, { type: "bash" }>;
  /** how many of its words "always" covers */
  scopeLength: number;
  setScopeLength(length: number): void;
}

/** A command that waits for consent, with the words to which a lasting consent is limited. */
export function CommandContent({ info, scopeLength, setScopeLength }: CommandContentProps) {
  const { t } = useTranslation();
  const { fullCommand, dangerous = false } = info;
  const { tokens, summary } = tokenizeCommandForPermission(fullCommand);
  return (
    <>
      {summary && <div className={styles.summary}>{summary}</div>}
      <div className={styles.label}>
        <strong>{t("chat:toolCall.permission.bash.run")}</strong>{" "}
        {!dangerous && <span className={styles.hint}>{t("chat:toolCall.permission.bash.tokenHint")}</span>}
      </div>
      <div className={styles.tokens}>
        {tokens.map((token, place) =>
          dangerous ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
            <span key={place} className={styles.token}>
              {token}
            </span>
          ) : (
            <button
              type="button"
              // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
              key={place}
              className={styles.token}
              aria-pressed={place < scopeLength}
              title={t("chat:toolCall.permission.bash.tokenSelectTitle", {
                tokens: tokens.slice(0, place + 1).join(" "),
              })}
              onClick={() => setScopeLength(place + 1)}
            >
              {token}
            </button>
          ),
        )}
      </div>
      {hidesPartOfCommand(fullCommand, tokens) && <pre className={styles.whole}>{fullCommand}</pre>}
    </>
  );
}
