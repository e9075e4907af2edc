// @vitest-environment happy-dom
import { renderToStaticMarkup } from "react-dom/server";
import { beforeEach, expect, test, vi } from "vitest";
import { HOST_TEXTS, hostText } from "../../contract";
import { Trans } from ".";
import common from "./en/common.json";

const ENGLISH = import.meta.glob<object>("./en/*.json", { eager: true, import: "default" });

/**
 * The language is read while the module is evaluated, so the settings must be in place before the
 * import, and the old copy must be dropped first.
 */
const load = async (language?: unknown) => {
  vi.resetModules();
  Object.assign(window, { hostAPI: { initialStoreState: { preferences: { language } } } });
  const { addTexts, i18n } = await import("./i18n");
  // The build adds this file's English texts only to the first copy of the module, so each new copy needs them again.
  for (const [path, table] of Object.entries(ENGLISH))
    addTexts(path.slice("./en/".length, -".json".length), table);
  return i18n;
};

beforeEach(() => {
  Object.assign(window, { hostAPI: undefined });
});

test.each([
  ["de", "de"],
  ["pt", "en"],
  ["de-CH", "en"],
  ["DE", "en"],
  [7, "en"],
  [undefined, "en"],
])("a window whose settings hold the language %s starts in %s", async (stored, language) => {
  const i18n = await load(stored);
  expect(i18n.language).toBe(language);
  // This holds for "de" as well: starting in a language doesn't load its texts, so the English
  // ones are used until `showLanguage` has run.
  expect(i18n.t("routines:cadence.everyMinutes", { count: 1 })).toBe("Every minute");
});

test("a window without a settings snapshot starts in English", async () => {
  vi.resetModules();
  // Imports the module directly, because `load` would install a settings snapshot.
  expect((await import("./i18n")).i18n.language).toBe("en");
});

test("a text takes its plural form, its studio wording and its values as they are", async () => {
  const { t } = await load();
  expect(t("routines:cadence.everyMinutes", { count: 0 })).toBe("Every 0 minutes");
  expect(t("apps:toolbar.appCount", { count: 1, context: "studio" })).toBe("1 applet");
  expect(t("apps:toolbar.appCount", { count: 3 })).toBe("3 apps");
  // A context without a wording of its own falls back to the plain text.
  expect(t("apps:hero.title", { context: "code" as "studio" })).toBe("Apps");
  // The value contains markup, a replacement pattern and a reference to another text. None of them
  // may be interpreted.
  expect(t("common:vantreDocs.loadError", { name: "<a> & $& $t(common:buttons.ok)" })).toContain(
    "load <a> & $& $t(common:buttons.ok).",
  );
  // For an unknown key, the second argument is the default, even if it's empty. Without one, the
  // key comes back without its namespace.
  expect(t("common:sourceControl.error.NEW_CODE", "")).toBe("");
  expect(t("common:notThere.atAll" as "common:buttons.ok")).toBe("notThere.atAll");
});

test("values in a text with tags stay text", async () => {
  await load();
  const markup = renderToStaticMarkup(
    <Trans
      i18nKey="settings:skillsSettingsTab.dropSkillFootnote"
      values={{ dir: "/home/a & b/skills/<name>/" }}
      components={{ path: <code /> }}
    />,
  );
  // The value is escaped once, by React. If i18next escaped it too, "&amp;" would itself be
  // escaped, and users would see the entity.
  expect(markup).toContain("<code>/home/a &amp; b/skills/&lt;name&gt;/</code>");
});

test("a text takes the names in it from their own rows, and a French mark keeps to its word", async () => {
  const { t } = await load();
  // Must come after `load`, which resets the modules. An earlier import would switch the language
  // of another copy.
  const { showLanguage } = await import("./i18n");
  await showLanguage("fr");
  expect(t("common:dictationNotifications.failedBody")).toMatch(
    / Paramètres → Voix → Historique de dictée\.$/,
  );
  // Only the space that belongs to the French text is non-breaking. The ones inside the name stay
  // ordinary spaces.
  expect(t("common:studio.delete.title", { name: "A : B" })).toBe("Supprimer A : B\u00a0?");
  expect(t("common:codeMap.failedResumable.auth", { provider: "{{model}} $t(common:buttons.ok)" })).toBe(
    "{{model}} $t(common:buttons.ok) a refusé la clé API. Vérifiez-la dans les Paramètres.",
  );
});

test("the window has each text that the host says to the user", () => {
  // `wordsOfHost` recognizes a text by its pattern in HOST_TEXTS and uses the entry's name as the
  // key under `common:host`, so both tables have to change together.
  expect(common.host).toEqual(HOST_TEXTS);
});

test("what the host says is told in the shown language, and other programs' words stay", async () => {
  const { t } = await load();
  const { localizeHostText, showLanguage } = await import(".");
  // The values contain regex characters, a placeholder and a line break, to show that matching
  // takes them literally and also works across lines.
  const said = hostText("fileSetAside", { path: "/a (b)", reason: "$& {{aside}}\n?", aside: "/c" });
  expect(localizeHostText(said)).toBe(said);
  await showLanguage("de");
  expect(localizeHostText(said)).toBe(
    t("common:host.fileSetAside", { path: "/a (b)", reason: "$& {{aside}}\n?", aside: "/c" }),
  );
  expect(localizeHostText(said)).toContain("/a (b) konnte nicht gelesen werden ($& {{aside}}\n?).");
  expect(localizeHostText("git: not found")).toBe("git: not found");
});

// Only language and region of a tag are used, so "en-GB-oxendict" counts as "en-GB". "de-DE"
// doesn't match the shown English and is passed over, which leaves plain "en" with its American
// order.
test.each([
  ["en-US", "12/31/2026"],
  ["en-GB", "31/12/2026"],
  ["en-GB-oxendict", "31/12/2026"],
  ["en-US@posix", "12/31/2026"],
  ["de-DE", "12/31/2026"],
])("a browser that speaks %s shows the last of December as %s", async (tag, text) => {
  await load();
  vi.stubGlobal("navigator", { languages: [tag] });
  const { formatDate } = await import("./formats");
  // Months count from 0, so 11 is December.
  expect(formatDate(new Date(2026, 11, 31))).toBe(text);
  vi.unstubAllGlobals();
});
