/*
 * Lets the user edit the database settings and connect or disconnect. Edits stay in a local draft
 * until the form is submitted; `handleConnect` then checks the draft and stores it. The store's
 * `dbState` decides which status, message and button are shown, while the text of the last error
 * is kept here.
 */
import { type FormEvent, useEffect, useId, useState } from "react";
import type { DbType } from "../../contract";
import { type DbState, useDbSettingsStore } from "../context";
import { type TextKey, useTranslation } from "../i18n";
import { Button, DoneIcon, ErrorText, PanelHeader, PlugIcon, Select, Spinner, TextInput } from "../kit";
import { handleConnect, handleDisconnect, isValidDbHost, isValidDbPort, log, sslModeOf } from "./connection";
import styles from "./DbBrowser.module.css";

/**
 * The record's type demands a text for each `DbState`, so a new state doesn't compile until it has
 * one here.
 */
const STATUS: Record<DbState, TextKey> = {
  disconnected: "settings:database.status.notConnected",
  invalid_host: "settings:database.status.invalidHost",
  invalid_port: "settings:database.status.invalidPort",
  connecting: "settings:dbConnectionForm.connectingTo",
  no_server: "settings:dbConnectionForm.cannotConnectTo",
  connected: "settings:dbConnectionForm.connectedTo",
};

type TextField = "username" | "password" | "host" | "port" | "database";

export function DbConnectionForm() {
  const { t } = useTranslation();
  const id = useId();
  const stored = useDbSettingsStore(({ dbSettings }) => dbSettings);
  const state = useDbSettingsStore(({ dbState }) => dbState);
  const [settings, setSettings] = useState(stored);
  // The draft follows the store: whenever the stored object is replaced, for instance when another
  // project's settings are loaded, its values replace those in the fields.
  useEffect(() => setSettings(stored), [stored]);
  const [error, setError] = useState("");
  const { host, port } = settings;

  function handleChange(name: TextField, value: string): void {
    setSettings({ ...settings, [name]: value });
    // Only a new host ends the current connection or attempt. In the other states there is none to
    // end.
    if (name !== "host" || !["connecting", "no_server", "connected"].includes(state)) return;
    // `host` still holds the value from before this edit, since the new settings only arrive with
    // the next render.
    log("info", "handleChange", "Hostname changed from, to:", host, value);
    setError("");
    // This also makes a running `handleConnect` outdated, since it only accepts an answer while
    // the state is "connecting".
    useDbSettingsStore.getState().setDbState("disconnected");
  }

  async function connect(event: FormEvent): Promise<void> {
    // Without this, the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (state === "connected") return;
    setError("");
    const problem = await handleConnect(settings);
    // Undefined means that the attempt is outdated, so its outcome must not touch a message that
    // belongs to a newer one. An empty text means that there is nothing to report here.
    if (problem !== undefined) setError(problem);
  }

  const labelOf = (name: TextField | "type" | "ssl") => (
    <label htmlFor={id + name}>{t(`settings:database.fields.${name}`)}</label>
  );
  // A `problem` marks the input as invalid and appears below it. Labels and inputs find each other
  // through `id + name`, so both must build it alike.
  const field = (name: TextField, problem?: TextKey) => (
    <>
      {labelOf(name)}
      <TextInput
        id={id + name}
        type={name === "password" ? "password" : "text"}
        autoComplete="off"
        spellCheck={false}
        aria-invalid={Boolean(problem)}
        value={settings[name]}
        onChange={({ target }) => handleChange(name, target.value)}
      />
      {problem && <ErrorText>{t(problem)}</ErrorText>}
    </>
  );

  // The error appears as a plain status when disconnected, such as when no tables were found, and
  // as an error when the server can't be reached. The invalid states need no further message,
  // since the status line names them. An empty host gets no error below its field, but it still
  // disables the connect button. The disconnect button's own key makes React replace the element
  // instead of turning one button into the other.
  return (
    <form className={styles.form} onSubmit={connect}>
      <PanelHeader className={styles.header}>
        <h2>{t("settings:database.title")}</h2>
      </PanelHeader>
      <p role="status" className={styles.status} data-state={state}>
        {state === "disconnected" && <PlugIcon size={14} />}
        {state === "connecting" && <Spinner size={14} />}
        {state === "connected" && <DoneIcon size={14} />}
        {t(STATUS[state], { host })}
      </p>
      {state === "disconnected" && error && <p className={styles.status}>{error}</p>}
      {state === "no_server" && error && <ErrorText>{error}</ErrorText>}
      {labelOf("type")}
      <Select
        id={`${id}type`}
        value={settings.dbType}
        onChange={({ target }) => setSettings({ ...settings, dbType: target.value as DbType })}
      >
        <option value="postgres">{t("settings:database.dbType.postgres")}</option>
        <option value="mysql">{t("settings:database.dbType.mysql")}</option>
      </Select>
      {field("username")}
      {field("password")}
      {field("host", host && !isValidDbHost(host) ? "settings:database.errors.invalidHostname" : undefined)}
      {field("port", isValidDbPort(port) ? undefined : "settings:database.errors.portMustBeNumber")}
      {field("database")}
      {labelOf("ssl")}
      <Select
        id={`${id}ssl`}
        value={sslModeOf(settings)}
        onChange={({ target }) =>
          setSettings({ ...settings, sslMode: target.value as "require" | "disable" })
        }
      >
        <option value="require">{t("settings:voice.wakeWord.enabled")}</option>
        <option value="disable">{t("settings:voice.wakeWord.disabled")}</option>
      </Select>
      {state === "connected" ? (
        <Button key="disconnect" onClick={handleDisconnect}>
          {t("settings:mcp.serverCard.disconnect")}
        </Button>
      ) : (
        <Button
          type="submit"
          variant="primary"
          disabled={state === "connecting" || !isValidDbHost(host) || !isValidDbPort(port.trim())}
        >
          {t(
            state === "connecting" ? "settings:mcp.serverCard.connecting" : "settings:mcp.serverCard.connect",
          )}
        </Button>
      )}
    </form>
  );
}
