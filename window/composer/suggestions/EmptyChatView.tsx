/*
 * Chooses what an empty chat offers: studio mode gets a greeting with three fixed starters, other
 * chats get `PromptSuggestions`. A click on a starter writes its translated prompt into the
 * composer through `useWritePrompt`. The project is looked up by the current path, and its name
 * serves both as the heading and as the switch between two sets of prompts.
 */
import { useCurrentProjectPath, useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { CheckIcon, FileIcon, SearchIcon } from "../../kit";
import { needs } from "../needs";
import styles from "./EmptyChat.module.css";
import { PromptSuggestions } from "./PromptSuggestions";
import { SuggestionTile } from "./SuggestionTile";
import { useWritePrompt } from "./useWritePrompt";

export function EmptyChatView() {
  const isStudio = useIsStudioMode();
  const path = useCurrentProjectPath();
  // Undefined if no known project has this path; the starters then appear in their form without a
  // project. The lookup uses a hook, so it runs outside studio mode too.
  const project = needs.useStudioProjects().find((known) => known.path === path);
  return isStudio ? <StudioStarters projectName={project?.name} /> : <PromptSuggestions />;
}

/**
 * The keys are parts of translation keys, so a new starter needs a label and both prompts there.
 * `as const` keeps them as literal types.
 */
const STUDIO_PROJECT_STARTERS = [
  ["draft", FileIcon],
  ["plan", CheckIcon],
  ["research", SearchIcon],
] as const;

/** The suggestions in an empty studio chat. Without a project, their texts are different. */
function StudioStarters({ projectName }: { projectName?: string }) {
  const { t } = useTranslation();
  const writePrompt = useWritePrompt();
  return (
    <div className={styles.column} data-testid="studio-empty-project">
      <h1 className={styles.greeting}>{projectName ?? t("chat:empty.greeting")}</h1>
      <section className={styles.box}>
        <div className={styles.tiles}>
          {STUDIO_PROJECT_STARTERS.map(([key, StarterIcon]) => {
            // For "draft" the key ends in `draft.prompt` with a project name and in
            // `draft.loosePrompt` without one.
            const prompt = t(
              `common:studio.projectStarters.${key}.${projectName ? "prompt" : "loosePrompt"}`,
            );
            return (
              <SuggestionTile
                key={key}
                icon={<StarterIcon size={20} />}
                label={t(`common:studio.projectStarters.${key}.label`)}
                prompt={prompt}
                data-testid="studio-empty-starter"
                onClick={() => writePrompt(prompt)}
              />
            );
          })}
        </div>
      </section>
    </div>
  );
}
