import { hostText, normalizePreferences, normalizeUiLanguage, type Preferences } from "../../contract";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { type Fields, hasShape } from "../storage/shapes";

/** The user's settings: named values in one file. API keys are never among them. */
export interface Settings {
  readonly path: string;
  /** the preferences with all defaults filled in; read them at each use, since they change while the program runs */
  preferences(): Preferences;
  get(key: string): unknown;
  getAll(): Record<string, unknown>;
  /** resolves when the file holds the value */
  set(key: string, value: unknown): Promise<void>;
  delete(key: string): Promise<void>;
  appBehavior(): AppBehavior;
  setAppBehavior(change: Partial<AppBehavior>): Promise<void>;
  /** The listener is called after each change, once it's written to the file. */
  onChange(listener: (change: SettingsChange) => void): void;
}

interface SettingsChange {
  key: string;
  /** undefined when the key was deleted */
  value: unknown;
}

/**
 * How the program starts and ends. Vantre's window reads these two switches as a part of the preferences. It can't
 * change them by writing the preferences, only through `setAppBehavior`, since the host has to act on the change.
 */
interface AppBehavior {
  startOnBoot: boolean;
  minimizeToTray: boolean;
}

const APP_BEHAVIOR = "appBehavior";

/** What the values of some settings must look like. With any other value, a window or a call of a model would fail. */
const SHAPES: Fields = {
  [`${APP_BEHAVIOR}?`]: { "startOnBoot?": "boolean", "minimizeToTray?": "boolean" },
  "customProviders?": [
    {
      id: "string",
      "name?": "string",
      "apiEndpoint?": "string",
      models: [{ "id?": "string", "name?": "string", "displayName?": "string" }],
    },
  ],
};

/** Each object of `Intl` knows the system's language. This one is made in 3 ms, a date format only in 20. */
const systemLanguage = () =>
  normalizeUiLanguage(new Intl.PluralRules().resolvedOptions().locale.split("-", 1)[0]);

/**
 * `tellUser` shows the user a note about a problem. If it's called with an empty text, the earlier note with the same
 * `about` is removed.
 */
export async function openSettings(
  path: string,
  tellUser: (text: string, about?: string) => void,
): Promise<Settings> {
  const values = new Map(Object.entries(await readRecordFile(path, tellUser, SHAPES)));
  const language = systemLanguage();
  // A new data folder begins in the system's language. English is the default and needn't be stored.
  if (values.size === 0 && language !== "en") values.set("preferences", { language });
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(values), null, 2));
  let isUnsaved = false;
  const listeners: ((change: SettingsChange) => void)[] = [];

  const read = (key: string): unknown => {
    const value = values.get(key);
    const behavior = values.get(APP_BEHAVIOR);
    return key === "preferences" && behavior ? { ...(value as object), ...behavior } : value;
  };

  async function write(storedKey: string, value: unknown, changedKey = storedKey): Promise<void> {
    if (typeof storedKey !== "string" || !hasShape({ [storedKey]: value }, SHAPES))
      throw new Error(`The setting "${storedKey}" can't hold this value.`);
    if (value === undefined) values.delete(storedKey);
    else values.set(storedKey, value);
    const change = { key: changedKey, value: read(changedKey) };
    try {
      await save();
      if (isUnsaved) tellUser("", path);
      isUnsaved = false;
    } catch (error) {
      isUnsaved = true;
      tellUser(hostText("settingsNotSaved", { reason: (error as Error).message }), path);
      throw error;
    }
    // The listeners are called a moment later, so that the window that wrote the value gets its answer first.
    setImmediate(() => {
      for (const listener of listeners) listener(change);
    });
  }

  const preferences = () => normalizePreferences(read("preferences"));
  const appBehavior = () => {
    const { startOnBoot, minimizeToTray } = preferences();
    return { startOnBoot, minimizeToTray };
  };
  return {
    path,
    preferences,
    get: read,
    getAll: () => {
      const keys = new Set([...values.keys(), ...(values.has(APP_BEHAVIOR) ? ["preferences"] : [])]);
      keys.delete(APP_BEHAVIOR);
      return Object.fromEntries([...keys].map((key) => [key, read(key)]));
    },
    set: (key, value) => write(key, storable(key, value)),
    delete: (key) => write(key, undefined),
    appBehavior,
    setAppBehavior: (change) =>
      write(APP_BEHAVIOR, { ...(values.get(APP_BEHAVIOR) as object), ...change }, "preferences"),
    onChange: (listener) => void listeners.push(listener),
  };
}

/** These settings describe models and their providers. The API keys in them must not get into the file. */
const HOLDS_MODELS = new Set([
  "customProviders",
  "orchestrationModels",
  "selectedModelPreset",
  "selectedMergeModelPreset",
  "selectedSubagentModelPreset",
]);

/**
 * Returns the value as it will be after the next start, when it's read from the file: without API keys, and without
 * anything that JSON can't hold.
 */
function storable(key: string, value: unknown): unknown {
  const text = JSON.stringify(value, (field, inner) =>
    field === "apiKey" && HOLDS_MODELS.has(key) ? undefined : inner,
  );
  return text === undefined ? undefined : JSON.parse(text);
}
