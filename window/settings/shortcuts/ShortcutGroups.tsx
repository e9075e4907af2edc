/*
 * Renders the shortcuts as one titled grid per group, with the action on one side and its keys on
 * the other. Titles and actions are looked up in the text catalogue by keys built from the group's
 * title and the shortcut's id.
 */
import { nameOfKey, useTranslation } from "../../i18n";
import { listedShortcuts } from "../../keyboard";
import { SectionHeader } from "../../kit";
import styles from "./ShortcutGroups.module.css";

/** The name of a section in the text catalogue: "Quick Switch" is "quickSwitch". */
const toSectionKey = (title: string): string =>
  (title.charAt(0).toLowerCase() + title.slice(1)).replace(/\s/g, "");

/** Every shortcut, by the part of the window in which it works. */
export function ShortcutGroups() {
  const { t } = useTranslation();
  // "Right Ctrl" is cut to "Ctrl" before nameOfKey sees it, and the translated phrase adds the
  // side.
  const nameOf = (key: string) =>
    key.startsWith("Right ")
      ? t("chat:input.voice.rightKey", { key: nameOfKey(key.slice("Right ".length)) })
      : nameOfKey(key);
  // Titles, ids and key strings serve as React keys, so none may repeat among its siblings.
  return listedShortcuts().map(([title, shortcuts]) => (
    <section key={title} className={styles.group}>
      <SectionHeader>{t(`settings:shortcuts.sections.${toSectionKey(title)}`, title)}</SectionHeader>
      <dl className={styles.grid}>
        {shortcuts.map(({ id, description, keys }) => (
          <div key={id} className={styles.shortcut}>
            <dt>{t(`settings:shortcuts.actions.${id}`, description)}</dt>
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
