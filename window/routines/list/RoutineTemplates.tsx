/*
 * Draws one button for each entry of the template table. A press hands `onNew` a draft made of the
 * translated texts and the entry's trigger; no routine is created at this point.
 */
import { useTranslation } from "../../i18n";
import { ClockIcon } from "../../kit";
import type { RoutineDraft } from "../stores/routinesView";
import styles from "./list.module.css";
import { ROUTINE_TEMPLATES } from "./templates";

export function RoutineTemplates({ onNew }: { onNew(draft: RoutineDraft): void }) {
  const { t } = useTranslation();
  return (
    <div className={styles.templates}>
      {ROUTINE_TEMPLATES.map(({ texts, icon: Icon, timing, trigger }) => {
        // The texts are resolved while rendering, so the draft carries the words that the user
        // sees and not the translation keys. For `deadlineWatch` the name is the text at
        // `routines:templates.deadlineWatch.title`.
        const name = t(`routines:templates.${texts}.title`);
        const description = t(`routines:templates.${texts}.description`);
        const instructions = t(`routines:templates.${texts}.prompt`);
        return (
          <button
            type="button"
            key={texts}
            className={styles.template}
            onClick={() => onNew({ name, description, instructions, triggers: [trigger] })}
          >
            <span className={styles.line}>
              <Icon className={styles.accent} />
              {name}
            </span>
            <span className={styles.summary}>{description}</span>
            <span className={styles.timing}>
              <ClockIcon size={12} />
              {t(`routines:templates.timing.${timing}`)}
            </span>
          </button>
        );
      })}
    </div>
  );
}
