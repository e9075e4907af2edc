/*
 * Renders, from top to bottom, help for a load error, the tips and the buttons with prompts,
 * leaving out each part that doesn't apply. It holds no state of its own: the props decide what
 * appears, and clicks go back through the callbacks. An error's code is first turned into a name,
 * which then selects the translated title and detail.
 */
import { useTranslation } from "../../i18n";
import { Button, ChipButton, WarningIcon } from "../../kit";
import type { LoadError } from "../tab/pageLoad";
import styles from "./BrowserLandingPage.module.css";
import { loadErrorName } from "./loadErrors";
import type { PromptPill } from "./pills";
import { TipCarousel } from "./TipCarousel";

interface BrowserLandingPageProps {
  error: LoadError | null;
  hasTips: boolean;
  /**
   * An empty list hides the whole section. The labels serve as React keys, so they have to differ
   * within the list.
   */
  pills: PromptPill[];
  onRetry: () => void;
  /**
   * Receives the pill's prompt, which can differ from the label on the button.
   */
  onPromptPillClick: (promptText: string) => void;
}

/** Covers a page that is blank or couldn't be loaded. */
export function BrowserLandingPage({
  error,
  hasTips,
  pills,
  onRetry,
  onPromptPillClick,
}: BrowserLandingPageProps) {
  const { t } = useTranslation();
  return (
    <div className={styles.landing}>
      <div className={styles.column}>
        {error && <ErrorHelp error={error} onRetry={onRetry} />}
        {hasTips && <TipCarousel />}
        {pills.length > 0 && (
          <section>
            <h2>{t(error ? "common:browserLanding.moreOptions" : "common:browserLanding.quickStart")}</h2>
            <div className={styles.pills}>
              {pills.map(({ label, promptText }) => (
                <ChipButton key={label} onClick={() => onPromptPillClick(promptText)}>
                  {label}
                </ChipButton>
              ))}
            </div>
          </section>
        )}
      </div>
    </div>
  );
}

function ErrorHelp({ error: { code, description }, onRetry }: { error: LoadError; onRetry: () => void }) {
  const { t } = useTranslation();
  // Undefined for a code without a name, such as -999. The title is then the generic one, and the
  // text is the browser's description or, if that is empty, a sentence with the code.
  const name = loadErrorName(code);
  return (
    <div role="alert" className={styles.error} data-testid="error-help-card">
      <WarningIcon size={22} />
      <h3 aria-level={2}>{t(`common:browserError.${name ?? "generic"}.title`)}</h3>
      <p>
        {name
          ? t(`common:browserError.${name}.detail`)
          : description || t("common:browserError.genericCode", { code })}
      </p>
      {/* The text for "failed" names no cause, so the browser's description is shown too. */}
      {name === "failed" && <p>{description}</p>}
      <Button onClick={onRetry}>{t("common:buttons.retry")}</Button>
    </div>
  );
}
