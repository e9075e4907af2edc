import type { SettingsTab } from "../settingsTabs";
import type { SettingsSearchEntry } from "./searchEntries";

const nameOf = (element: Element): string =>
  (
    element.getAttribute("aria-label") ??
    document.getElementById(element.getAttribute("aria-labelledby") ?? "")?.textContent ??
    (element.matches("h3") ? element.textContent : "") ??
    ""
  ).trim();

/** The settings as their pages name them, so that each is found by the words that the user sees. */
export function shownSettings(query: string): SettingsSearchEntry[] {
  const wanted = query.trim().toLowerCase();
  return [...document.querySelectorAll<HTMLElement>("[data-settings-tab]")].flatMap((page) =>
    [...page.querySelectorAll('[id^="setting-"]')].flatMap((section) => {
      const [title = "", ...controls] = [
        ...new Set([...section.querySelectorAll("h3, [role=switch], select")].map(nameOf).filter(Boolean)),
      ];
      return [title, ...controls]
        .filter((label) => label.toLowerCase().includes(wanted))
        .map((label) => ({
          id: section.id,
          tab: page.dataset.settingsTab as SettingsTab,
          label,
          section: title,
          keywords: [],
        }));
    }),
  );
}
