import type { SettingsTab } from "../settingsTabs";
import type { SettingsSearchEntry } from "./searchEntries";

const SECTION = '[id^="setting-"]';
const NAMED = "h3, h4, label, select, [role=switch], [role=radiogroup], [role=group]";

const nameOf = (element: Element): string =>
  (
    element.getAttribute("aria-label") ??
    document.getElementById(element.getAttribute("aria-labelledby") ?? "")?.textContent ??
    (element.matches("h3, h4, label, button") ? element.textContent : "") ??
    ""
  ).trim();

/** The texts of a section, separated from each other. */
export function textOf(section: Element): string {
  const texts: string[] = [];
  const walker = document.createTreeWalker(section, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode.nodeValue ?? "");
  return texts.join(" ");
}

/** The settings with their names on the pages, so that users find them by the words they see. */
export const shownSettings = (): SettingsSearchEntry[] =>
  [...document.querySelectorAll<HTMLElement>("[data-settings-tab]")].flatMap((page) =>
    [...page.querySelectorAll(SECTION)].flatMap((section) => {
      // Leaves out the settings of nested sections, which have entries of their own.
      const own = [section, ...section.querySelectorAll(NAMED)].filter(
        (element) => element.closest(SECTION) === section,
      );
      const names = [...new Set(own.map(nameOf).filter(Boolean))];
      return names.map((label, at) => ({
        id: section.id,
        tab: page.dataset.settingsTab as SettingsTab,
        label,
        section: names[0],
        keywords: [],
        // A word of the section's text leads to its heading alone.
        text: at === 0 ? textOf(section) : undefined,
      }));
    }),
  );
