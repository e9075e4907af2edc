import {
  type ComponentProps,
  type ReactNode,
  useDeferredValue,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useProviders } from "../../core";
import type { SettingsPageProps } from "../../kit";
import { SettingsSearchBox } from "../search/SettingsSearchBox";
import type { SettingsTab } from "../settingsTabs";
import styles from "./SettingsPanel.module.css";
import { offeredTabs } from "./settingsPages";
import { TabRail } from "./TabRail";

interface SettingsPanelProps extends Omit<SettingsPageProps, "isActive"> {
  activeTab: SettingsTab;
  setActiveTab: (tab: SettingsTab) => void;
  rightAccessory?: ReactNode;
}

const HIGHLIGHT = "settings-highlight";

function showSetting(id: string) {
  const section = document.getElementById(id);
  if (!section) return;
  const folded = section.closest("details");
  if (folded) folded.open = true;
  section.scrollIntoView({ block: "center" });
  section.classList.remove(HIGHLIGHT);
  // reading a measure lets the animation begin anew
  void section.offsetWidth;
  section.classList.add(HIGHLIGHT);
  section.addEventListener("animationend", () => section.classList.remove(HIGHLIGHT), { once: true });
}

/** By itself, so that a change of the providers doesn't draw all pages again. */
const PanelSearch = (props: Omit<ComponentProps<typeof SettingsSearchBox>, "providers">) => (
  <SettingsSearchBox providers={useProviders()} {...props} />
);

/** The tabs, the search and the page in view. All pages stay mounted, for the search to find their sections. */
export function SettingsPanel({ activeTab, setActiveTab, rightAccessory, ...page }: SettingsPanelProps) {
  const pages = useRef<HTMLDivElement>(null);
  const [target, setTarget] = useState<{ id: string }>();
  // The page in view comes first; the others follow without holding the window up.
  const mountsAll = useDeferredValue(true, false);
  const shownTab = offeredTabs.some(({ tab }) => tab === activeTab) ? activeTab : offeredTabs[0].tab;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its top
  useLayoutEffect(() => {
    pages.current?.scrollTo({ top: 0 });
  }, [shownTab]);
  useLayoutEffect(() => {
    if (target) showSetting(target.id);
  }, [target]);

  return (
    <div className={styles.panel}>
      <TabRail activeTab={shownTab} onSelect={setActiveTab} />
      <div className={styles.main}>
        <PanelSearch
          rightAccessory={rightAccessory}
          onNavigate={(tab, id) => {
            setActiveTab(tab);
            setTarget({ id });
          }}
        />
        <div ref={pages} className={`settings-scrollable-content ${styles.pages}`}>
          {offeredTabs.map(({ tab, Page }) => (
            <div key={tab} hidden={tab !== shownTab}>
              {(mountsAll || tab === shownTab) && <Page isActive={tab === shownTab} {...page} />}
            </div>
          ))}
        </div>
      </div>
    </div>
  );
}
