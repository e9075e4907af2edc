/*
 * Renders the navigation of the settings as buttons in two groups, the primary one first. It holds
 * no state: the tabs and the active one come in as props, and a click only reports its tab through
 * `onSelect`.
 */
import { useTranslation } from "../../i18n";
import type { SettingsTab } from "../settingsTabs";
import type { offeredTabsOf } from "./settingsPages";
import styles from "./TabRail.module.css";

interface TabRailProps {
  offeredTabs: ReturnType<typeof offeredTabsOf>;
  activeTab: SettingsTab;
  onSelect: (tab: SettingsTab) => void;
}

/**
 * A tab without an entry yields undefined, and React then omits the attribute. The values can
 * differ from the test ids: `llm_providers` has the target "settings-tab-models" but the test id
 * "settings-tab-llm_providers".
 */
const COMPANION_TARGETS: Partial<Record<SettingsTab, string>> = {
  general: "settings-tab-general",
  llm_providers: "settings-tab-models",
  mcp_servers: "settings-tab-mcp",
};

export function TabRail({ offeredTabs, activeTab, onSelect }: TabRailProps) {
  const { t } = useTranslation();
  // Filtering keeps the order of `offeredTabs` within each group.
  const tabsOf = (wanted: "primary" | "advanced") =>
    offeredTabs
      .filter(({ group }) => group === wanted)
      .map(({ tab, title, icon: TabIcon }) => (
        <button
          type="button"
          key={tab}
          title={t(title)}
          aria-current={tab === activeTab ? "page" : undefined}
          data-testid={`settings-tab-${tab}`}
          data-companion-target={COMPANION_TARGETS[tab]}
          className={styles.tab}
          onClick={() => onSelect(tab)}
        >
          <TabIcon size={16} />
          <span className={styles.label}>{t(title)}</span>
        </button>
      ));
  // Built ahead, because its length decides whether the heading appears.
  const advanced = tabsOf("advanced");
  return (
    <nav className={styles.rail} aria-label={t("settings:title")}>
      {tabsOf("primary")}
      {advanced.length > 0 && <h3 className={styles.group}>{t("settings:tabs.advanced")}</h3>}
      {advanced}
    </nav>
  );
}
