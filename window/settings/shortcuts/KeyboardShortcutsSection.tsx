import { useTranslation } from "../../i18n";
import {
  SectionHeader,
  SettingContainer,
  SettingInfo,
  SettingsPage,
  SettingTitle,
  useCompactWidth,
} from "../controls";
import styles from "./KeyboardShortcutsSection.module.css";
import { KEYBOARD_SHORTCUTS, toSectionKey } from "./keyboardShortcuts";

export function KeyboardShortcutsSection() {
  const { t } = useTranslation();
  const { ref, isCompact } = useCompactWidth(420);
  return (
    <SettingContainer id="setting-shortcuts" ref={ref} data-compact={isCompact || undefined}>
      <SettingTitle>{t("settings:shortcuts.title")}</SettingTitle>
      <SettingInfo>{t("settings:shortcuts.description")}</SettingInfo>
      {Object.entries(KEYBOARD_SHORTCUTS).map(([title, actions]) => (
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
                      <kbd className={styles.key}>{key}</kbd>
                    </span>
                  ))}
                </dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
    </SettingContainer>
  );
}

export const ShortcutsSettingsPage = () => (
  <SettingsPage>
    <KeyboardShortcutsSection />
  </SettingsPage>
);
