import { type AllowableProgram, type PermissionInfo, workingScriptOf } from "../../../contract";
import { useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { LongText, showHidden } from "../../kit";
import { hidesPartOfCommand, tokenizeCommandForPermission } from "./commandTokens";
import styles from "./PermissionContent.module.css";

export interface CommandScope {
  /** for each program, how many of its first words "Always Allow" covers */
  lengths?: number[];
  setLengths(lengths: number[]): void;
}

interface CommandContentProps {
  info: Extract<PermissionInfo, { type: "bash" }>;
  scope?: CommandScope;
}

/** At most this many words of a command are shown one by one. The whole command stands below them. */
const MOST_WORDS = 100;

/** A command that waits for consent. The studio shows it as it is, without its words one by one. */
export function CommandContent({ info, scope }: CommandContentProps) {
  const { t } = useTranslation();
  const { fullCommand, programs = [] } = info;
  const { tokens, summary } = tokenizeCommandForPermission(fullCommand);
  const isStudio = useIsStudioMode();
  const canChoose = !isStudio && scope !== undefined && programs.length > 0;
  const words = canChoose ? programs.flatMap((program) => program.words) : tokens.slice(0, MOST_WORDS);
  const lengths = scope?.lengths ?? programs.map(({ length }) => length);
  return (
    <>
      {summary && <div className={styles.summary}>{showHidden(summary)}</div>}
      <div className={styles.label}>
        <strong>{t("chat:toolCall.permission.bash.run")}</strong>{" "}
        {canChoose && <span className={styles.hint}>{t("chat:toolCall.permission.bash.tokenHint")}</span>}
      </div>
      {canChoose ? (
        <ProgramWords programs={programs} lengths={lengths} setLengths={scope.setLengths} />
      ) : (
        !isStudio && (
          <div className={styles.tokens}>
            {words.map((word, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
              <span key={place} className={styles.token}>
                {showHidden(word)}
              </span>
            ))}
          </div>
        )
      )}
      {(isStudio || hidesPartOfCommand(fullCommand, words)) && (
        <pre className={styles.whole}>
          <LongText>{showHidden(fullCommand)}</LongText>
        </pre>
      )}
    </>
  );
}

interface ProgramWordsProps {
  programs: AllowableProgram[];
  lengths: number[];
  setLengths(lengths: number[]): void;
}

/**
 * The words of each program. "Always Allow" covers all commands that begin with the chosen words. A second
 * click on the last chosen word limits it to exactly this command.
 */
function ProgramWords({ programs, lengths, setLengths }: ProgramWordsProps) {
  const { t } = useTranslation();
  const choose = (chosen: number, length: number) =>
    setLengths(
      programs.map(({ words }, index) => {
        if (lengths[chosen] === length) return 0;
        return index === chosen ? length : lengths[index] || words.length;
      }),
    );
  return programs.map(({ words }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: programs may repeat
    <div key={index} className={styles.tokens}>
      {words.map((word, place) => (
        <button
          type="button"
          // biome-ignore lint/suspicious/noArrayIndexKey: words may repeat
          key={place}
          className={styles.token}
          aria-pressed={place < lengths[index]}
          title={t("chat:toolCall.permission.bash.tokenSelectTitle", {
            tokens: words.slice(0, place + 1).join(" "),
          })}
          onClick={() => choose(index, place + 1)}
        >
          {showHidden(word)}
        </button>
      ))}
    </div>
  ));
}

/** What "Always Allow" would cover. */
export function CoveredCommands({ info: { fullCommand, programs = [] }, scope }: CommandContentProps) {
  const { t } = useTranslation();
  const starts = programs.map(({ words, length }, index) =>
    words.slice(0, scope?.lengths?.[index] ?? length).join(" "),
  );
  const whole = workingScriptOf(fullCommand) ? "coversScript" : "coversLine";
  return (
    <div className={styles.covered} data-testid="allowed-for-good">
      {starts.length && starts.every(Boolean)
        ? t("chat:toolCall.permission.bash.coversStarts", {
            commands: [...new Set(starts)].map((start) => `${showHidden(start)} …`).join(", "),
          })
        : t(`chat:toolCall.permission.bash.${whole}`)}
    </div>
  );
}
