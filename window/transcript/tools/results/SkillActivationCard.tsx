/*
 * Renders a collapsible card for a skill call: a header button with title, name and optional
 * version, and below it the error or the skill's text as Markdown. The text comes from
 * extractSkillBody on each render, and whether it is empty decides if the button can be used. The
 * open state is local to the card, which starts closed.
 */
import { useState } from "react";
import { SkillBodyMarkdown } from "../../../extensions";
import { useTranslation } from "../../../i18n";
import { ChevronRightIcon, SparkleIcon } from "../../../kit";
import styles from "./SkillActivationCard.module.css";
import { extractSkillBody } from "./skillBody";

interface SkillActivationCardProps {
  name: string;
  version?: string;
  output: string;
  /**
   * An empty string counts as no error, since the card only tests for a truthy value.
   */
  error?: string;
}

/** A skill that was loaded into the chat, with its instructions for the model. */
export function SkillActivationCard({ name, version, output, error }: SkillActivationCardProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // An error empties the body, which in turn disables the button, hides the chevron and leaves out
  // aria-expanded.
  const body = error ? "" : extractSkillBody(output);
  const title = t(error ? "chat:skill.couldNotActivate" : "chat:skill.activated");
  return (
    <div className={styles.card} data-error={error ? true : undefined}>
      <button
        type="button"
        className={styles.header}
        aria-label={t("chat:skillActivationCard.toggleSkillBody", { name })}
        aria-expanded={body ? isOpen : undefined}
        disabled={!body}
        onClick={() => setOpen(!isOpen)}
      >
        <SparkleIcon size={14} />
        <span>
          {title} <code className={styles.name}>{name}</code>
        </span>
        {version && (
          <span className={styles.version}>{t("chat:skillActivationCard.version", { version })}</span>
        )}
        {body && <ChevronRightIcon size={14} className={styles.chevron} />}
      </button>
      {error && <div className={styles.error}>{error}</div>}
      {isOpen && body && (
        <div className={styles.body}>
          <SkillBodyMarkdown>{body}</SkillBodyMarkdown>
        </div>
      )}
    </div>
  );
}
