import { useTranslation } from "../../i18n";
import { SectionHeader } from "../../kit";
import { KEYBOARD_SHORTCUTS, toSectionKey } from "./keyboardShortcuts";
import styles from "./ShortcutGroups.module.css";

/** Every shortcut, by the part of the window in which it works. */
export function ShortcutGroups() {
  const { t } = useTranslation();
  const nameOf = (key: string) =>
    key.replace(/^Right (.+)/, (_, name) => t("chat:input.voice.rightKey", { key: name }));
  return Object.entries(KEYBOARD_SHORTCUTS).map(([title, actions]) => (
    <section key={title} className={styles.group}>
      <SectionHeader>{t(`settings:shortcuts.sections.${toSectionKey(title)}`, title)}</SectionHeader>
      <dl className={styles.grid}>
        {Object.entries(actions).map(([action, { description, keys }]) => (
          <div key={action} className={styles.shortcut}>
            <dt>{t(`settings:shortcuts.actions.${action}`, description)}</dt>
            <dd className={styles.keys}>
              {keys.map((key, index) => (
                <span key={key}>
                  {index > 0 && "+ "}
                  <kbd className={styles.key}>{nameOf(key)}</kbd>
                </span>
              ))}
            </dd>
          </div>
        ))}
      </dl>
    </section>
  ));
}
