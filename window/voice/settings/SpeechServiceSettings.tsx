/*
 * Lets the user pick, set up and try one service for listening and one for speaking. The choice
 * comes from the shared speech status, and a change goes first into that store and then to the
 * host, so the controls show it without waiting. Typed text takes a detour: it stays a draft in
 * its field until the field loses the focus or Enter is pressed, and is then merged into the
 * choice. One result line per service shows the outcome of a test or a failed write, and starting
 * either replaces what was there.
 */
import { type ComponentProps, useId, useState } from "react";
import {
  DEFAULT_SPEECH_MODELS,
  OPENAI_PROVIDER_ID,
  type SpeechChoice,
  type SpeechUse,
  SYSTEM_VOICE,
} from "../../../contract";
import { getHostErrorMessage, useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  IconButton,
  InlineResultLine,
  Input,
  isCommitEnterKey,
  Select,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingLabel,
  SettingRow,
  SettingSection,
  SettingTitle,
  TrashIcon,
} from "../../kit";
import { speakText } from "../playback/speakText";
import { useSpeechStatus } from "../speechStatus";
import styles from "./SpeechServiceSettings.module.css";

const TEXTS = "settings:voice.speechService";
/** stands for an address that the user types, among the providers' ids */
const OWN_ADDRESS = "@address";

export function SpeechServiceSettings() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-speech-service">
      <SettingTitle>{t(`${TEXTS}.title`)}</SettingTitle>
      <SettingInfo>{t(`${TEXTS}.description`)}</SettingInfo>
      <Service use="listen" />
      <Service use="speak" />
    </SettingContainer>
  );
}

/**
 * Two sources meet here: `service` is what the status reports for this use and can be null, while
 * `choice` is what the user has set. An unfinished choice, such as an empty address, can therefore
 * exist without a service.
 */
function Service({ use }: { use: SpeechUse }) {
  const { t } = useTranslation();
  const id = useId();
  const service = useSpeechStatus((status) => status[use]);
  const choice = useSpeechStatus((status) => status.config[use]) ?? {};
  // Of the predefined providers only the one with `OPENAI_PROVIDER_ID` is offered. Those that
  // aren't predefined are all listed.
  const providers = useProviders().filter(
    ({ id, isPredefined }) => id === OPENAI_PROVIDER_ID || !isPredefined,
  );
  const [result, setResult] = useState<{ isRunning?: boolean; error?: string }>();
  const chosen = choice.providerId ?? (choice.address === undefined ? "" : OWN_ADDRESS);
  const hasServer = chosen !== "" && chosen !== SYSTEM_VOICE;
  // A stored provider can be missing from the list. It then gets an option of its own below, since
  // a select can't show a value that none of its options has.
  const isGone = hasServer && chosen !== OWN_ADDRESS && !providers.some(({ id }) => id === chosen);
  // Without a service there's no name to store a key under, so the key field then asks for the
  // address first instead of writing.
  const keyName = service?.keyName;

  // Clears the old result at once, which also disowns a test that is still running. Success shows
  // nothing, and a rejected request shows its message.
  function write(request: Promise<unknown>): void {
    setResult(undefined);
    request.catch((error) => setResult({ error: getHostErrorMessage(error) }));
  }
  // Replaces the whole choice for this use and leaves the other use alone. The config is read from
  // the store at the time of the call, not from the last render, so a save made just before isn't
  // overwritten.
  function save(next: SpeechChoice): void {
    const config = { ...useSpeechStatus.getState().config, [use]: next };
    useSpeechStatus.setState({ config });
    write(window.storeAPI.set("speechConfig", config));
  }
  async function test(): Promise<void> {
    // This object also identifies the run: the result at the end is shown only if the state still
    // holds the very same object.
    const running = { isRunning: true };
    setResult(running);
    // Stays undefined unless a failure is reported, and the result line reads undefined as
    // success.
    let error: string | undefined;
    const onError = (failure: unknown) => {
      error = getHostErrorMessage(failure);
    };
    // Speaking reports a failure through the callback. Listening can fail in two ways, with an
    // answer that isn't `ok` or with a rejection, and both end in `onError`.
    if (use === "speak") await speakText(t(`${TEXTS}.speak.sample`), { onError });
    else
      await window.hostAPI.speech
        .testListening()
        .then((answer) => answer.ok || onError(answer.error), onError);
    // If another service was chosen meanwhile, the result doesn't belong to it.
    setResult((now) => (now === running ? { error } : now));
  }

  // The select builds a new choice, so the model, voice and address of the former service are
  // dropped: a provider gives `{ providerId }`, automatic gives `{}`. The fields below spread the
  // current choice instead and change one property of it. A test needs a service or a choice other
  // than automatic.
  return (
    <SettingSection role="group" aria-labelledby={`${id}-label`} className={styles.service}>
      <SettingRow>
        <SettingLabel id={`${id}-label`}>{t(`${TEXTS}.${use}.label`)}</SettingLabel>
        <Select
          aria-labelledby={`${id}-label`}
          className={styles.control}
          value={chosen}
          onChange={({ target: { value } }) =>
            save(value === OWN_ADDRESS ? { address: "" } : value ? { providerId: value } : {})
          }
        >
          <option value="">{t(`${TEXTS}.automatic`)}</option>
          {providers.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
          {isGone && <option value={chosen}>{t(`${TEXTS}.providerGone`)}</option>}
          {use === "speak" && <option value={SYSTEM_VOICE}>{t(`${TEXTS}.systemVoice`)}</option>}
          <option value={OWN_ADDRESS}>{t(`${TEXTS}.ownAddress`)}</option>
        </Select>
        <Button busy={result?.isRunning} disabled={!service && !chosen} onClick={test}>
          {t(`${TEXTS}.test`)}
        </Button>
      </SettingRow>
      {chosen === OWN_ADDRESS && (
        <>
          <Field
            label={t(`${TEXTS}.address`)}
            placeholder="http://localhost:8000/v1"
            stored={choice.address}
            onCommit={(address) => save({ ...choice, address })}
          />
          <Field
            type="password"
            label={t(`${TEXTS}.key`)}
            placeholder={keyName && service.hasKey ? "•".repeat(24) : ""}
            onCommit={(key) =>
              keyName
                ? write(window.storeAPI.setServiceApiKey(keyName, key))
                : setResult({ error: t(`${TEXTS}.addressFirst`) })
            }
          >
            {keyName && service.hasKey && (
              <IconButton
                icon={TrashIcon}
                label={t(`${TEXTS}.removeKey`)}
                onClick={() => write(window.storeAPI.deleteServiceApiKey(keyName))}
              />
            )}
          </Field>
        </>
      )}
      {hasServer && (
        <Field
          label={t(`${TEXTS}.model`)}
          placeholder={DEFAULT_SPEECH_MODELS[use]}
          stored={choice.model}
          onCommit={(model) => save({ ...choice, model })}
        />
      )}
      {hasServer && use === "speak" && (
        <Field
          label={t(`${TEXTS}.voiceName`)}
          placeholder="alloy"
          stored={choice.voice}
          onCommit={(voice) => save({ ...choice, voice })}
        />
      )}
      <SettingDescription>
        {service
          ? t(`${TEXTS}.${use}.${service.isLocal ? "local" : "remote"}`, {
              name: service.isSystemVoice ? t(`${TEXTS}.systemVoice`) : service.name,
            })
          : t(chosen ? `${TEXTS}.incomplete` : `${TEXTS}.${use}.none`)}
      </SettingDescription>
      {result && !result.isRunning && (
        <InlineResultLine tone={result.error === undefined ? "success" : "error"}>
          {result.error ?? t(`${TEXTS}.${use}.works`)}
        </InlineResultLine>
      )}
    </SettingSection>
  );
}

interface FieldProps extends Pick<ComponentProps<"input">, "type" | "placeholder" | "children"> {
  label: string;
  /**
   * The key field leaves this out, so it is empty again after a commit, and a saved key shows only
   * as dots in the placeholder.
   */
  stored?: string;
  /**
   * Gets the trimmed text, and only if it differs from `stored`. It can be empty, when the user
   * has cleared a stored value.
   */
  onCommit(text: string): void;
}

/** Saved when the field loses the focus. Saving at each key press would send data to a half-typed address. */
function Field({ label, stored = "", onCommit, children, ...input }: FieldProps) {
  const id = useId();
  // Undefined means that nothing is being typed and `stored` is shown. An empty string is a real
  // draft, of a field that was just cleared.
  const [draft, setDraft] = useState<string>();
  const commit = () => {
    if (draft !== undefined && draft.trim() !== stored) onCommit(draft.trim());
    setDraft(undefined);
  };
  return (
    <SettingRow>
      <SettingLabel className={styles.detail}>
        <label htmlFor={id}>{label}</label>
      </SettingLabel>
      <Input
        id={id}
        className={styles.control}
        autoComplete="off"
        spellCheck={false}
        value={draft ?? stored}
        onChange={(event) => setDraft(event.target.value)}
        onBlur={commit}
        onKeyDown={(event) => {
          if (isCommitEnterKey(event)) commit();
          // Without a draft, Escape goes on to the listeners further up, so a second press can do
          // what it does elsewhere.
          if (event.key !== "Escape" || draft === undefined) return;
          // Otherwise Escape would close the settings too.
          event.stopPropagation();
          setDraft(undefined);
        }}
        {...input}
      />
      {children}
    </SettingRow>
  );
}
