/*
 * Builds the companion's settings page from sections that share one layout and take their texts
 * from translation keys. A switch reads one field of the configuration and writes only that field
 * back, so what it shows follows the stored configuration. The response mode is different: it is
 * read from the session store and changed through the session controller. Repeating the onboarding
 * and forgetting all facts go through a button that asks for confirmation, stays busy while the
 * work runs and then returns to rest.
 */
import { type ReactNode, useState } from "react";
import { COMPANION_RESPONSE_MODES, type CompanionConfig } from "../../../contract";
import {
  appStorage,
  getHostErrorMessage,
  invokeIpc,
  useCompanionConfig,
  useCurrentProjectPath,
  useSetCompanionConfig,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  ConfirmModal,
  DisabledSection,
  InlineResultLine,
  Segmented,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingLabel,
  SettingRow,
  SettingsPage,
  SettingTitle,
  ToggleSwitch,
} from "../../kit";
import { ONBOARDING_FLAGS } from "../facts/onboardingFlags";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { useCompanionSessionStore } from "../session/sessionStore";
import styles from "./CompanionSettingsPage.module.css";
import { PerProjectTone } from "./PerProjectTone";
import { VoiceGrid } from "./VoiceGrid";

/**
 * These names are parts of translation keys: "muteCompanion" leads to
 * "settings:companion.muteCompanion.title". Renaming one means renaming its texts too.
 */
type SwitchName =
  "enableCompanion" | "muteCompanion" | "proactiveNudges" | "backgroundProfiling" | "destructiveActions";
type ButtonName = "redoOnboarding" | "forgetAllFacts";
type SectionName = SwitchName | ButtonName | "voiceMode" | "defaultVoice" | "allowedActions";

export function CompanionSettingsPage() {
  const { t } = useTranslation();
  const { enabled, alwaysAllowedActions } = useCompanionConfig();
  const projectRoot = useCurrentProjectPath();
  const mode = useCompanionSessionStore((state) => state.mode);
  // Drops the "companion." prefix to form the key and passes the full id as the fallback, so that
  // an action without a translation can still be recognised in the list.
  const nameOf = (id: string) => t(`common:companion.verbs.${id.replace("companion.", "")}`, id);
  // The first switch, the onboarding button and the forget button stay outside the disabled group,
  // so they can be used while the companion is off. The key on PerProjectTone remounts it when the
  // project changes, so no values or errors of the previous project remain.
  return (
    <SettingsPage>
      <Switch id="enabled" name="enableCompanion" field="enabled" />
      <Section id="redo-onboarding" name="redoOnboarding">
        <ConfirmedButton name="redoOnboarding" act={redoOnboarding} />
      </Section>
      <ForgetEverything />
      <DisabledSection className={styles.group} disabled={!enabled} aria-disabled={!enabled}>
        <Switch id="muted" name="muteCompanion" field="muted" />
        <Section id="voice-mode" name="voiceMode">
          <Segmented
            label={t("settings:companion.voiceMode.ariaLabel")}
            value={mode}
            options={COMPANION_RESPONSE_MODES.map((id) => ({
              id,
              label: t(`settings:companion.voiceMode.options.${id}`),
            }))}
            onChange={(next) => void getCompanionSessionController().setMode(next)}
          />
        </Section>
        <Section id="default-voice" name="defaultVoice">
          <VoiceGrid />
        </Section>
        <Switch id="proactive-nudges" name="proactiveNudges" field="enableProactiveNudges" />
        <PerProjectTone key={projectRoot} projectRoot={projectRoot} />
        <Switch id="background-profiling" name="backgroundProfiling" field="enableBackgroundProfiling" />
        <Section id="allowed-actions" name="allowedActions">
          {alwaysAllowedActions.length === 0 && (
            <SettingLabel>{t("settings:companion.allowedActions.empty")}</SettingLabel>
          )}
          {alwaysAllowedActions.map((id) => (
            <SettingRow key={id}>
              <SettingLabel className={styles.action}>{nameOf(id)}</SettingLabel>
              <Button
                aria-label={t("common:companion.settings.revokeAction", { id: nameOf(id) })}
                onClick={() => invokeIpc("companion:always-allow:remove", id)}
              >
                {t("common:companion.settings.revoke")}
              </Button>
            </SettingRow>
          ))}
        </Section>
        <Switch id="t3-destructive" name="destructiveActions" field="enableDestructiveActions" />
      </DisabledSection>
    </SettingsPage>
  );
}

/**
 * The id and the name are independent: the id becomes part of the element's id, while the name
 * selects the texts. "t3-destructive", for example, is used with "destructiveActions". Each name
 * needs a title, an info and a description.
 */
function Section({ id, name, children }: { id: string; name: SectionName; children: ReactNode }) {
  const { t } = useTranslation();
  return (
    <SettingContainer
      id={`setting-companion-${id}`}
      className={name === "forgetAllFacts" ? styles.danger : ""}
    >
      <SettingTitle>{t(`settings:companion.${name}.title`)}</SettingTitle>
      <SettingInfo>{t(`settings:companion.${name}.info`)}</SettingInfo>
      <div className={styles.control}>{children}</div>
      <SettingDescription>{t(`settings:companion.${name}.description`)}</SettingDescription>
    </SettingContainer>
  );
}

function Switch({ id, name, field }: { id: string; name: SwitchName; field: keyof CompanionConfig }) {
  const { t } = useTranslation();
  // The field can be any key of the configuration, including ones that hold a list or a voice
  // name. Only a real true counts as on; a missing value counts as off.
  const isOn = useCompanionConfig()[field] === true;
  const setConfig = useSetCompanionConfig();
  // The mute switch has its own wording, because "enabled" beside it could be read as the
  // companion being enabled.
  const state =
    field === "muted"
      ? t(`settings:companion.muteCompanion.${isOn ? "muted" : "active"}`)
      : t(`settings:companion.common.${isOn ? "enabled" : "disabled"}`);
  return (
    <Section id={id} name={name}>
      <SettingRow>
        <SettingLabel>{state}</SettingLabel>
        <ToggleSwitch
          aria-label={t(`settings:companion.${name}.ariaLabel`)}
          checked={isOn}
          onChange={(next) => setConfig({ [field]: next })}
        />
      </SettingRow>
    </Section>
  );
}

/**
 * The act must deal with its own errors. A rejection resets the button too, but is neither shown
 * nor caught here.
 */
function ConfirmedButton({ name, act }: { name: ButtonName; act(): Promise<void> }) {
  const { t } = useTranslation();
  // Goes from undefined to "asking" when the button is clicked, to "working" on confirmation, and
  // back to undefined. Cancelling returns straight from "asking".
  const [step, setStep] = useState<"asking" | "working">();
  const isDangerous = name === "forgetAllFacts";
  const rest = () => setStep(undefined);
  const confirm = () => {
    // Leaving "asking" also closes the dialog, so the confirm button can't be pressed again while
    // the work runs.
    setStep("working");
    void act().finally(rest);
  };
  // Cancel has the focus when the dialog opens, so pressing Enter straight away changes nothing.
  return (
    <>
      <Button
        variant={isDangerous ? "danger" : "secondary"}
        busy={step === "working"}
        onClick={() => setStep("asking")}
      >
        {t(`settings:companion.${name}.button`)}
      </Button>
      {step === "asking" && (
        <ConfirmModal
          title={t(`settings:companion.${name}.modal.title`)}
          tone={isDangerous ? "danger" : "default"}
          onCancel={rest}
          actions={
            <>
              <Button autoFocus onClick={rest}>
                {t(`settings:companion.${name}.modal.cancel`)}
              </Button>
              <Button variant="danger" onClick={confirm}>
                {t(`settings:companion.${name}.modal.confirm`)}
              </Button>
            </>
          }
        >
          {t(`settings:companion.${name}.modal.body`)} {t("common:companion.settings.talksToo")}
        </ConfirmModal>
      )}
    </>
  );
}

/**
 * Unsaved files come first because the app restarts at the end. Each host call ignores its own
 * failure, so the later steps still run if saving or deleting fails.
 */
async function redoOnboarding(): Promise<void> {
  const ignore = () => {};
  await window.hostAPI.saveAllUnsavedFiles().catch(ignore);
  await window.profileAPI.deleteDatabase().catch(ignore);
  appStorage.removeItem(ONBOARDING_FLAGS.done);
  appStorage.removeItem(ONBOARDING_FLAGS.introDone);
  // The flags are written before the restart is requested, since code after that request may no
  // longer run.
  appStorage.setItem(ONBOARDING_FLAGS.redo, "true");
  await window.hostAPI.restartApp().catch(ignore);
}

function ForgetEverything() {
  const { t } = useTranslation();
  const [result, setResult] = useState<{ ok: boolean; deleted?: number; error?: string }>();
  async function forget(): Promise<void> {
    // Removes the previous result, so an old message isn't taken for the outcome of the new
    // attempt.
    setResult(undefined);
    // A failure is turned into a result with ok: false. The promise therefore fulfils in both
    // cases, and the error appears below the button.
    setResult(
      await window.profileAPI
        .forgetAllFacts()
        .catch((error) => ({ ok: false, error: getHostErrorMessage(error) })),
    );
  }
  return (
    <Section id="forget-probe-facts" name="forgetAllFacts">
      <ConfirmedButton name="forgetAllFacts" act={forget} />
      {result && (
        <InlineResultLine role="alert" tone={result.ok ? "success" : "error"}>
          {t(`settings:companion.forgetAllFacts.result.${result.ok ? "success" : "error"}`, {
            count: result.deleted,
            error: result.error,
          })}
        </InlineResultLine>
      )}
    </Section>
  );
}
