/*
 * Fills a fixed row of tiles, one for each suggestion kind, so the layout is the same whether or
 * not the host has delivered anything. Each tile uses the host's suggestion of its kind if there
 * is one, and else the built-in one at the same position. A mix of both is therefore possible.
 * While suggestions load, the tiles already work and only carry a shimmer. Refreshing is offered
 * once there are suggestions to replace.
 */
import type { PromptSuggestion } from "../../../contract";
import { useTranslation } from "../../i18n";
import { IconButton, RefreshIcon } from "../../kit";
import styles from "./EmptyChat.module.css";
import { FALLBACK_PROMPT_SUGGESTIONS } from "./fallbackSuggestions";
import { PROMPT_SUGGESTION_KINDS } from "./mergePromptSuggestions";
import { SuggestionTile } from "./SuggestionTile";
import { useProjectPromptSuggestions } from "./useProjectPromptSuggestions";
import { useWritePrompt } from "./useWritePrompt";

/** Three prompts to start with. They are made for the project by the host, or else built in. */
export function PromptSuggestions() {
  const { t } = useTranslation();
  const { suggestions, isLoading, isRefreshing, refresh } = useProjectPromptSuggestions();
  const writePrompt = useWritePrompt();
  // Passes the suggestion along with its text, so that `writePrompt` knows where the text came
  // from. Built-in prompts are written without this second argument.
  const choose = ({ kind, prompt }: PromptSuggestion) => writePrompt(prompt, { kind, prompt });
  return (
    <div className={styles.column}>
      <h1 className={styles.greeting}>{t("chat:empty.greeting")}</h1>
      <section className={styles.box}>
        <header className={styles.header}>
          {t("chat:empty.shortcuts")}
          {suggestions && (
            <IconButton
              icon={RefreshIcon}
              iconSize={14}
              label={t("chat:empty.shortcutsRefresh")}
              disabled={isRefreshing}
              onClick={refresh}
            />
          )}
        </header>
        <div
          className={styles.tiles}
          {...(isLoading && { role: "status", "aria-label": t("chat:empty.shortcutsLoading") })}
        >
          {PROMPT_SUGGESTION_KINDS.map((kind, index) => {
            // Matched by kind, not by position: the order of the host's list doesn't matter, and
            // of two with the same kind the first is shown.
            const suggestion = suggestions?.find((made) => made.kind === kind);
            if (suggestion)
              return (
                <SuggestionTile
                  key={kind}
                  icon={suggestion.emoji}
                  label={suggestion.title}
                  prompt={suggestion.prompt}
                  isLoading={isLoading}
                  onClick={() => choose(suggestion)}
                />
              );
            // Matched by position, as these entries have no kind. A kind added without an entry at
            // its index would make this destructuring throw.
            const { icon: FallbackIcon, displayKey, prompt } = FALLBACK_PROMPT_SUGGESTIONS[index];
            return (
              <SuggestionTile
                key={kind}
                icon={<FallbackIcon size={20} />}
                label={t(displayKey)}
                prompt={prompt}
                isLoading={isLoading}
                onClick={() => writePrompt(prompt)}
              />
            );
          })}
        </div>
      </section>
    </div>
  );
}
