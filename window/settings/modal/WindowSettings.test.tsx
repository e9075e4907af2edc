// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { createBridge, type Transport } from "../../bridge";
import { ProjectProvider } from "../../core";
import { i18n, showLanguage } from "../../i18n";
import { SETTINGS_PAGES } from "../../shell/features/settingsPages";
import { useSettingsModalStore } from "./settingsModalStore";
import { WindowSettings } from "./WindowSettings";

// Loads the page modules up front, so that the tests don't have to wait for the imports. This hook
// gets a limit of its own, 60 seconds.
beforeAll(() => Promise.all(Object.values(SETTINGS_PAGES).map(({ Page }) => Page.load())), 60_000);
afterEach(cleanup);

/**
 * A host that never answers: a promise from `invoke` stays pending, so it brings neither a result
 * nor an error. `sendSync` has to return at once and gives an empty object.
 */
const silentHost = {
  invoke: () => new Promise(() => {}),
  send() {},
  sendSync: () => ({}),
  on() {},
  off() {},
};
// Runs while the module loads, so the bridge is on the window before the first test renders.
Object.assign(
  window,
  createBridge(silentHost as unknown as Transport, { isDictationWindow: false, isExecutorWindow: false }),
);

/**
 * Sends the event as any view would. `act` makes sure that the resulting render is done when this
 * returns.
 */
const ask = (name: string, detail?: object) =>
  act(() => void window.dispatchEvent(new CustomEvent(name, { detail })));
/**
 * The text of the current tab's button, or undefined while the settings are closed.
 */
const page = () => document.querySelector('[aria-current="page"]')?.textContent;

test("opens where it is asked to, and again where it was; Escape closes it unless the search needs the key", async () => {
  render(
    <ProjectProvider projectPath={null}>
      <WindowSettings pages={SETTINGS_PAGES} />
    </ProjectProvider>,
  );
  ask("open-settings", { tab: "permissions" });
  // The panel is loaded lazily, so the first opening has to be awaited. The later ones in this
  // test are checked at once.
  await screen.findByRole("combobox", { name: /^Search settings/ });
  expect(page()).toBe("Permissions");
  ask("close-settings");
  expect(screen.queryByRole("dialog")).toBeNull();
  // An unknown tab still opens the settings, at the page that was active before.
  ask("open-settings", { tab: "nothing known" });
  expect(page()).toBe("Permissions");
  // A name that is not itself a tab id can lead to a tab: this one ends at "llm_providers".
  ask("open-settings", { tab: "system-prompts" });
  expect(useSettingsModalStore.getState().activeTab).toBe("llm_providers");

  const search = screen.getByRole("combobox", { name: /^Search settings/ }) as HTMLInputElement;
  search.focus();
  fireEvent.change(search, { target: { value: "theme" } });
  // Escape works in steps: the first empties the search, the second leaves it, and the dialog
  // stays open through both. Only the third, sent from outside the search, closes it.
  fireEvent.keyDown(search, { key: "Escape" });
  expect(search.value).toBe("");
  fireEvent.keyDown(search, { key: "Escape" });
  expect(document.activeElement).not.toBe(search);
  expect(screen.queryByRole("dialog")).not.toBeNull();
  fireEvent.keyDown(document.body, { key: "Escape" });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a found setting opens its page; one whose section isn't shown isn't offered", async () => {
  render(
    <ProjectProvider projectPath={null}>
      <WindowSettings pages={SETTINGS_PAGES} />
    </ProjectProvider>,
  );
  ask("open-settings", { tab: "general" });
  const search = await screen.findByRole("combobox", { name: /^Search settings/ });
  act(() => search.focus());
  // Without a project path, no option of this name may be offered.
  fireEvent.change(search, { target: { value: "project description" } });
  const offered = screen.getAllByRole("option").map(({ textContent }) => textContent);
  expect(offered.filter((name) => /project description/i.test(name ?? ""))).toEqual([]);
  fireEvent.change(search, { target: { value: "auto-answer" } });
  // Hidden pages are mounted later and with low priority, and the search can only find sections
  // that exist, hence the long timeout.
  await screen.findByRole("option", { name: /auto-answer/i }, { timeout: 20_000 });
  fireEvent.keyDown(search, { key: "Enter" });
  expect(page()).toBe("Permissions");
  // The highlight shows that the setting itself was reached and not just its page.
  expect(document.querySelector(".settings-highlight")?.id).toBe("setting-auto-answer-questions");
});

test("a search that is typed before all pages are there finds their settings too", async () => {
  render(
    <ProjectProvider projectPath={null}>
      <WindowSettings pages={SETTINGS_PAGES} />
    </ProjectProvider>,
  );
  ask("open-settings", { tab: "general" });
  await screen.findByRole("combobox", { name: /^Search settings/ });
  // The first opening only gets the panel loaded. After the second, the search field is there at
  // once, so the text can be typed before the hidden pages are mounted.
  ask("close-settings");
  ask("open-settings", { tab: "general" });
  const search = screen.getByRole("combobox", { name: /^Search settings/ });
  act(() => search.focus());
  fireEvent.change(search, { target: { value: "auto-answer" } });
  // The option must turn up without another keystroke.
  await screen.findByRole("option", { name: /auto-answer/i }, { timeout: 20_000 });
});

test("in another language, a setting is found once and by its name there, also without its accents", async () => {
  await act(() => showLanguage("fr"));
  // The language is shared by the tests of this module. Registering the reset here restores
  // English even if an assertion fails.
  onTestFinished(() => showLanguage("en"));
  render(
    <ProjectProvider projectPath={null}>
      <WindowSettings pages={SETTINGS_PAGES} />
    </ProjectProvider>,
  );
  ask("open-settings", { tab: "general" });
  // The English pattern of the other tests wouldn't match here, so the name comes from the
  // translations.
  const search = await screen.findByRole("combobox", { name: i18n.t("settings:actions.search") });
  act(() => search.focus());
  fireEvent.change(search, { target: { value: "theme" } });
  // The pattern accepts both spellings, so that a second, unaccented hit would be caught too. The
  // comparison below then demands exactly one option, with its accent.
  const found = await screen.findAllByRole("option", { name: /th[eè]me/i }, { timeout: 20_000 });
  expect(found.map((option) => option.querySelector("span > span")?.textContent)).toEqual(["Thème"]);
});
