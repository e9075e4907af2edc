/*
 * Lets the user pick or type the port of a local model server and shows how connecting went.
 * Presets, typed ports and the test button all end in connectLocalServer. Two sources feed the
 * display: the connection state gives the spinner and the error text, and the check result gives
 * the mark. The port isn't kept separately but read back from the stored address by portOf.
 */
import { useId } from "react";
import type { ModelProvider } from "../../../../contract";
import type { ApiKeyValidationState } from "../../../catalogue";
import { useLocalServerConnectionState, useUpdateProviderFields } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, ErrorText, SettingInput, Spinner } from "../../../kit";
import { LocalModelInstallPanel } from "../../localEngine/panel/LocalModelInstallPanel";
import { connectLocalServer } from "../../localServer/connectLocalServer";
import { KeyMark } from "./KeyMark";
import { LocalServerQuickConnect } from "./LocalServerQuickConnect";
import styles from "./ProviderCard.module.css";

/**
 * The highest port number that TCP allows.
 */
const LARGEST_PORT = 65_535;

interface LocalServerFieldsProps {
  provider: ModelProvider;
  state: ApiKeyValidationState;
}

/** The fields for a model server on the user's machine, which needs only a port. */
export function LocalServerFields({ provider, state }: LocalServerFieldsProps) {
  const { t } = useTranslation();
  const portId = useId();
  // A provider without an entry yet gets an empty object, so it is neither fetching nor in error.
  const { isFetching, errorMessage } = useLocalServerConnectionState()[provider.id] ?? {};
  const updateProviderFields = useUpdateProviderFields();
  const connect = (address: string) => void connectLocalServer(address);
  const changePort = (text: string) => {
    // Drops everything but digits, so a pasted ":1234/" becomes "1234".
    const port = text.replace(/\D/g, "");
    // A port that is too large is ignored and the stored address stays. Typing 70000 stops at
    // 7000, because the last zero would exceed the limit. Empty text counts as 0 and passes.
    if (Number(port) > LARGEST_PORT) return;
    const apiEndpoint = port && `http://localhost:${port}`;
    updateProviderFields(provider.id, { apiEndpoint });
    connect(apiEndpoint);
  };
  // An error message takes the place of the hint about loading models, and the hint goes away once
  // there is a model. The test button needs an address.
  return (
    <>
      <div className={styles.line}>
        <LocalServerQuickConnect currentEndpoint={provider.apiEndpoint} onSelect={connect} />
      </div>
      <div className={`${styles.line} ${styles.wrapping}`}>
        <span className={styles.port}>
          <label htmlFor={portId}>{t("settings:models.provider.label.localhost")}</label>
          <SettingInput
            id={portId}
            inputMode="numeric"
            className={styles.field}
            placeholder={t("settings:models.provider.placeholder.enterPort")}
            value={portOf(provider.apiEndpoint)}
            onChange={changePort}
          />
        </span>
        {isFetching ? <Spinner size={14} /> : <ConnectionMark state={state} />}
        <Button disabled={!provider.apiEndpoint} onClick={() => connect(provider.apiEndpoint)}>
          {t("settings:models.provider.button.testConnection")}
        </Button>
      </div>
      {errorMessage?.trim() ? (
        <ErrorText>{errorMessage}</ErrorText>
      ) : (
        provider.models.length === 0 && (
          <p className={styles.info}>{t("settings:models.provider.hint.loadModelsByPort")}</p>
        )
      )}
      <LocalModelInstallPanel />
    </>
  );
}

/**
 * Checked first because new URL throws on text it can't parse, such as the empty address of a
 * provider that isn't set up.
 */
const portOf = (address: string): string => (URL.canParse(address) ? new URL(address).port : "");

/**
 * Shown when nothing is being fetched. It draws a mark for "valid" and "invalid" and nothing for
 * other states, so an unchecked server has no icon.
 */
function ConnectionMark({ state: { status, message } }: { state: ApiKeyValidationState }) {
  const { t } = useTranslation();
  if (status === "valid")
    return <KeyMark kind="valid" tooltip={t("settings:models.provider.tooltip.connectionSuccessful")} />;
  if (status !== "invalid") return null;
  return <KeyMark kind="invalid" tooltip={message || t("settings:models.provider.error.connectionFailed")} />;
}
