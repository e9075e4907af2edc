/*
 * Checks the settings, builds the connection URL, asks the host for the database's tables and
 * records the outcome in the store. `handleConnect` leads through these steps, and the form shows
 * the text it returns. `dbState` is more than a display: it also tells whether an answer that
 * arrives late still counts. Settings and URLs are logged with their secrets masked.
 */
import { type DbConnectionSettings, useDbSettingsStore } from "../context";
import { getHostErrorMessage } from "../core";
import { i18n } from "../i18n";
import { LogCategory, logger } from "../logger";

const MASK = "***";

export const isValidDbHost = (text: string): boolean => /^(?!\d+$)(?!-)[a-z\d.-]{1,253}(?<!-)$/i.test(text);
/**
 * An empty port passes too.
 */
export const isValidDbPort = (text: string): boolean => /^\d*$/.test(text);

/**
 * Encodes the signs that have a meaning in a URL, so "p@ss" becomes "p%40ss". The percent sign is
 * among them, so that a password containing "%40" isn't decoded to "@" later.
 */
const encodePassword = (password: string) =>
  password.replace(/[%!#$&'()*+,/:;=?@[\]]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

/** Local servers usually don't support SSL, and don't need it, since the data doesn't leave the machine. */
export const sslModeOf = ({ sslMode, host }: DbConnectionSettings): "require" | "disable" =>
  sslMode ?? (/^(localhost|127\.[\d.]+)$/i.test(host.trim()) ? "disable" : "require");

/**
 * Takes the password separately and as it is: the caller passes either the encoded one or the
 * mask. The slash before the database is left out if there is none.
 */
function urlWith(password: string, settings: DbConnectionSettings): string {
  const { dbType, username, host, port, database } = settings;
  const place = `${host}:${port}${database && `/${database}`}`;
  return `${dbType}://${username}:${password}@${place}?sslmode=${sslModeOf(settings)}`;
}

/**
 * Appends one "{}" to the message for each value.
 */
export const log = (
  level: "info" | "warn" | "error",
  operation: string,
  message: string,
  ...values: unknown[]
) =>
  logger[level](LogCategory.DATABASE, `(${operation}) ${message}${" {}".repeat(values.length)}`, ...values);

/** Returns undefined if the settings can't be used. `dbState` then shows why. */
function computeConnectionString(settings: DbConnectionSettings): string | undefined {
  const { setDbState, setDbSettings } = useDbSettingsStore.getState();
  const operation = "computeConnectionString";
  // Must come before the checks, since `handleConnect` only accepts an answer in this state. Each
  // failing check then replaces it.
  setDbState("connecting");
  log("info", operation, "() Starting connection attempt with settings:", {
    ...settings,
    password: MASK,
    sshPassword: MASK,
    sshPrivateKey: MASK,
  });
  if (!settings.host.trim()) {
    log("warn", operation, "Host is empty, setting disconnected state");
    // An empty host is no error, and the settings are stored. Settings with an invalid host or
    // port are not.
    setDbSettings(settings);
    setDbState("disconnected");
  } else if (!isValidDbHost(settings.host)) {
    log("error", operation, "Invalid hostname", settings.host);
    setDbState("invalid_host");
  } else if (!isValidDbPort(settings.port.trim())) {
    log("error", operation, "Invalid port", settings.port);
    setDbState("invalid_port");
  } else {
    log("info", operation, "Updating global DB settings");
    setDbSettings(settings);
    return urlWith(encodePassword(settings.password), settings);
  }
  return undefined;
}

/**
 * The newest attempt, compared by identity.
 */
let latestAttempt: object;

/**
 * Returns an error message for the user, or "" if the connection succeeded. Undefined if the user has changed the host
 * or the project meanwhile, so that the answer no longer matters.
 */
export async function handleConnect(settings: DbConnectionSettings): Promise<string | undefined> {
  const attempt = {};
  latestAttempt = attempt;
  // Both conditions are needed. After a second attempt the state is "connecting" again, so only
  // the object shows that the first is outdated. An edited host or another project changes the
  // state without a new attempt.
  const isCurrent = () => attempt === latestAttempt && useDbSettingsStore.getState().dbState === "connecting";
  try {
    const url = computeConnectionString(settings);
    // The state already shows the reason, so there is no message.
    if (!url) return "";
    log("info", "handleConnect", "Attempting connection with string:", urlWith(MASK, settings));
    const answer = await window.hostAPI?.getDatabaseStructure(settings.dbType, url);
    return isCurrent() ? handleConnectionResponse(answer) : undefined;
  } catch (error) {
    log("error", "handleConnect", "Connection error:", error);
    // A late failure must not overwrite the state of a newer attempt.
    if (!isCurrent()) return undefined;
    useDbSettingsStore.getState().setDbState("no_server");
    return getHostErrorMessage(error) || i18n.t("common:errors.unexpected");
  }
}

function handleConnectionResponse(
  answer: { error?: string; structure?: Record<string, string> } | undefined,
): string {
  const { setDbState, setDbStructure } = useDbSettingsStore.getState();
  const operation = "handleConnectionResponse";
  if (!answer || answer.error) {
    if (answer) log("error", operation, "Connection Error:", answer.error);
    else log("error", operation, "Connection Failed - No Result");
    setDbState("no_server");
    return getHostErrorMessage(answer) || i18n.t("settings:database.errors.noResponse");
  }
  const { structure = {} } = answer;
  if (Object.keys(structure).length === 0) {
    log("warn", operation, "Connection successful but no tables found");
    // Without tables there is nothing to show, so this counts as not connected, and the message
    // tells why.
    setDbState("disconnected");
    return i18n.t("settings:database.errors.noTablesFound");
  }
  log("info", operation, "Connection successful with tables");
  // The tables come first, so that nobody sees "connected" together with the former ones.
  setDbStructure(structure);
  setDbState("connected");
  return "";
}

export function handleDisconnect(): void {
  const { setDbState, setDbStructure } = useDbSettingsStore.getState();
  log("info", "handleDisconnect", "Disconnect button clicked");
  setDbState("disconnected");
  setDbStructure({});
}
