import type { SettingsTab } from "../settingsTabs";
import { hasWord, wordsIn } from "./matchSettings";
import type { SettingsSearchEntry } from "./searchEntries";

const SECTION = '[id^="setting-"]';

const nameOf = (element: Element): string =>
  (
    element.getAttribute("aria-label") ??
    document.getElementById(element.getAttribute("aria-labelledby") ?? "")?.textContent ??
    (element.matches("h3") ? element.textContent : "") ??
    ""
  ).trim();

/** The settings as their pages name them, so that each is found by the words that the user sees. */
export function shownSettings(query: string): SettingsSearchEntry[] {
  const words = wordsIn(query);
  return [...document.querySelectorAll<HTMLElement>("[data-settings-tab]")].flatMap((page) =>
    [...page.querySelectorAll(SECTION)].flatMap((section) => {
      // A section can hold others, whose settings are theirs.
      const own = [...section.querySelectorAll("h3, [role=switch], select")].filter(
        (element) => element.closest(SECTION) === section,
      );
      const [title = "", ...controls] = [...new Set(own.map(nameOf).filter(Boolean))];
      return [title, ...controls]
        .filter((label) => words.every((word) => hasWord(label, word)))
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
