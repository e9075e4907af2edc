import type { PermissionInfo } from "../../../contract";
import { useTranslation } from "../../i18n";
import { LongText, showHidden } from "../../kit";
import { hidesPartOfCommand, tokenizeCommandForPermission } from "./commandTokens";
import styles from "./PermissionContent.module.css";

export interface CommandScope {
  /** how many of the command's words "always" covers */
  length: number;
  setLength(length: number): void;
}

interface CommandContentProps {
  info: Extract<PermissionInfo, { type: "bash" }>;
  scope?: CommandScope;
}

/** More of them than anybody picks from. The whole command stands below. */
const MOST_WORDS = 100;

/** A command that waits for consent, with the words to which a lasting consent is limited. */
export function CommandContent({ info, scope }: CommandContentProps) {
  const { t } = useTranslation();
  const { fullCommand, dangerous = false } = info;
  const { tokens: words, summary } = tokenizeCommandForPermission(fullCommand);
  const tokens = words.slice(0, MOST_WORDS);
  const chosen = dangerous ? undefined : scope;
  return (
    <>
      {summary && <div className={styles.summary}>{showHidden(summary)}</div>}
      <div className={styles.label}>
        <strong>{t("chat:toolCall.permission.bash.run")}</strong>{" "}
        {chosen && <span className={styles.hint}>{t("chat:toolCall.permission.bash.tokenHint")}</span>}
      </div>
      <div className={styles.tokens}>
        {tokens.map((token, place) =>
          chosen ? (
            <button
              type="button"
              // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
              key={place}
              className={styles.token}
              aria-pressed={place < chosen.length}
              title={t("chat:toolCall.permission.bash.tokenSelectTitle", {
                tokens: tokens.slice(0, place + 1).join(" "),
              })}
              onClick={() => chosen.setLength(place + 1)}
            >
              {showHidden(token)}
            </button>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
            <span key={place} className={styles.token}>
              {showHidden(token)}
            </span>
          ),
        )}
      </div>
      {hidesPartOfCommand(fullCommand, tokens) && (
        <pre className={styles.whole}>
          <LongText>{showHidden(fullCommand)}</LongText>
        </pre>
      )}
    </>
  );
}
