import {
  type ComponentProps,
  type ReactNode,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useProviders } from "../../core";
import type { SettingsPageProps } from "../../kit";
import { SettingsSearchBox } from "../search/SettingsSearchBox";
import type { SettingsTab } from "../settingsTabs";
import styles from "./SettingsPanel.module.css";
import { offeredTabsOf, type SettingsPages } from "./settingsPages";
import { TabRail } from "./TabRail";

interface SettingsPanelProps extends Omit<SettingsPageProps, "isActive"> {
  pages: SettingsPages;
  activeTab: SettingsTab;
  setActiveTab: (tab: SettingsTab) => void;
  rightAccessory?: ReactNode;
}

const HIGHLIGHT = "settings-highlight";

function showSetting(id: string, view: HTMLElement) {
  const section = document.getElementById(id);
  if (!section) return;
  const folded = section.closest("details");
  if (folded) folded.open = true;
  // Focuses the section, so that Tab continues from there and not from the search field.
  section.tabIndex = -1;
  section.focus({ preventScroll: true });
  // A section that doesn't fit is aligned at its top, or its title would be hidden.
  const fits = section.offsetHeight <= view.clientHeight;
  section.scrollIntoView({ block: fits ? "center" : "start" });
  section.classList.remove(HIGHLIGHT);
  // Reading the size restarts the CSS animation.
  void section.offsetWidth;
  section.classList.add(HIGHLIGHT);
  section.addEventListener("animationend", () => section.classList.remove(HIGHLIGHT), { once: true });
}

/** A separate component, so that a change of the providers doesn't render all pages again. */
const PanelSearch = (props: Omit<ComponentProps<typeof SettingsSearchBox>, "providers">) => (
  <SettingsSearchBox providers={useProviders()} {...props} />
);

/** Whether to render the hidden pages too. They follow after the visible one, with low priority. */
function useAllPages(pages: SettingsPages): boolean {
  const [areLoaded, setLoaded] = useState(false);
  const mountsAll = useDeferredValue(areLoaded);
  const [, setMounted] = useState(false);
  useEffect(() => {
    void Promise.allSettled(Object.values(pages).map(({ Page }) => Page.load())).then(() => setLoaded(true));
  }, [pages]);
  // Renders once more when all pages are mounted, so that a search typed earlier finds their sections.
  useEffect(() => setMounted(mountsAll), [mountsAll]);
  return mountsAll;
}

/**
 * The tabs, the search and the visible page. All pages stay mounted, because the search looks through their sections.
 */
export function SettingsPanel({
  pages,
  activeTab,
  setActiveTab,
  rightAccessory,
  ...page
}: SettingsPanelProps) {
  const offeredTabs = offeredTabsOf(pages);
  const scroller = useRef<HTMLDivElement>(null);
  const [target, setTarget] = useState<{ id: string }>();
  const mountsAll = useAllPages(pages);
  const shownTab = offeredTabs.some(({ tab }) => tab === activeTab) ? activeTab : offeredTabs[0].tab;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its top
  useLayoutEffect(() => {
    scroller.current?.scrollTo({ top: 0 });
  }, [shownTab]);
  useLayoutEffect(() => {
    if (target && scroller.current) showSetting(target.id, scroller.current);
  }, [target]);

  return (
    <div className={styles.panel}>
      <TabRail offeredTabs={offeredTabs} activeTab={shownTab} onSelect={setActiveTab} />
      <div className={styles.main}>
        <PanelSearch
          pages={pages}
          rightAccessory={rightAccessory}
          onNavigate={(tab, id) => {
            setActiveTab(tab);
            setTarget({ id });
          }}
        />
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a page without controls is scrolled by keys too */}
        <div ref={scroller} tabIndex={0} className={`settings-scrollable-content ${styles.pages}`}>
          {offeredTabs.map(({ tab, Page }) => (
            <div key={tab} data-settings-tab={tab} hidden={tab !== shownTab}>
              {(mountsAll || tab === shownTab) && <Page isActive={tab === shownTab} {...page} />}
            </div>
          ))}
        </div>
      </div>
    </div>
  );
}
