/*
 * Shows the onboarding and decides when its conversation may begin: first come a usable model, a
 * finished check for a microphone and an answer to each notice that applies. Then `hasBegun` is
 * set, and `useOnboardingTalk` runs a talk until `isOver`. The talk's store drives the toggles,
 * the findings, the conversation and the errors, while the permissions and the typed text are
 * state of the component. The user can also leave without the conversation, by opening a folder or
 * by going on without one.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { appStorage, hostOffers, openFolderAsProject, useGlobalStore } from "../../core";
import { openFolderDialog } from "../../files";
import { useTranslation } from "../../i18n";
import {
  FileIcon,
  type Icon,
  KeyboardIcon,
  MicrophoneIcon,
  ProgramMenuButton,
  SpeakerIcon,
  useBorrowedFocus,
  useModalFocusTrap,
  zIndexLayers,
} from "../../kit";
import { SettingsTab, useSettingsModalStore } from "../../settings";
import { useSpeechStatus } from "../../voice";
import { hasMicrophone } from "../audio/VoiceLoop";
import { ONBOARDING_FLAGS } from "../facts/onboardingFlags";
import { useOrbStageStore } from "../orb/orbStageStore";
import { usableMainPreset } from "../session/activeModels";
import { keepDraft, readDraft } from "../session/drafts";
import { ConversationArea } from "./ConversationArea";
import { FindingsDeck, ProbeGlyph } from "./Findings";
import { PermissionNotice } from "./PermissionNotice";
import styles from "./RealtimeOnboarding.module.css";
import { useOnboardingTalk } from "./useOnboardingTalk";

export interface OnboardingProps {
  /** "planner" only asks what the user wants to work on */
  mode: "first-run" | "planner";
  /** the onboarding has finished and is only fading out */
  isOver: boolean;
  /**
   * Only sets `data-leaving`, for the style sheet.
   */
  isLeaving: boolean;
  /** a dialog covers the onboarding */
  isCovered: boolean;
  /**
   * The parent holds this flag and learns of changes through `onPickingFolder`. While it's true,
   * the skip button ignores clicks.
   */
  isPickingFolder: boolean;
  onPickingFolder(isPicking: boolean): void;
  /**
   * Called when the conversation completes, when a chosen folder has been opened, or when the user
   * goes on without either in the first run.
   */
  onComplete(): void;
  /**
   * Called only in the planner, by Escape or by the cancel button.
   */
  onExit(): void;
}

/**
 * Gives true or undefined, never false. A refusal isn't stored, so the question is asked again the
 * next time the onboarding is mounted.
 */
const wasAllowed = (kind: "microphone" | "disk") =>
  appStorage.getItem(ONBOARDING_FLAGS[kind]) === "true" || undefined;
const showSettings = (activeTab: SettingsTab) => useSettingsModalStore.setState({ activeTab, isOpen: true });
const showModels = () => showSettings(SettingsTab.MODELS);
const showVoice = () => showSettings(SettingsTab.VOICE);

export function RealtimeOnboarding({
  mode,
  isOver,
  isLeaving,
  isCovered,
  isPickingFolder,
  onPickingFolder,
  onComplete,
  onExit,
}: OnboardingProps) {
  const { t } = useTranslation();
  const isPlanner = mode === "planner";
  const overlay = useRef<HTMLDivElement>(null);
  const hasModel = useGlobalStore((state) => usableMainPreset(state) !== null);
  const { canListen, canSpeak } = useSpeechStatus();
  // Undefined until the first check has finished. This differs from false, which lets the
  // conversation begin without a microphone.
  const [hasDevice, setHasDevice] = useState<boolean>();
  // For each permission, undefined means not answered yet, false refused and true allowed. The
  // planner starts with both answered, so it begins without a notice and without the research.
  const [allowed, setAllowed] = useState<{ microphone?: boolean; disk?: boolean }>(() =>
    isPlanner
      ? { microphone: true, disk: false }
      : { microphone: wasAllowed("microphone"), disk: wasAllowed("disk") },
  );
  // Never set back to false, so a dialog that opens later or a device that is unplugged doesn't
  // end the conversation.
  const [hasBegun, setBegun] = useState(false);
  /** set when a user who hasn't allowed the microphone wants to speak */
  const [wantsToSpeak, setWantsToSpeak] = useState(false);
  const [text, setText] = useState(() => readDraft("onboarding"));
  useBorrowedFocus(overlay);
  // Keeps Tab within the onboarding, because everything behind it is hidden.
  const keepTab = useModalFocusTrap(overlay, () => {});

  const canHear = canListen && hasDevice === true;
  // The microphone comes first, but only if there are both a recogniser and a device. For example,
  // with a recogniser, no device and no answers yet, this is "disk". If a microphone is plugged in
  // before the user answers, it becomes "microphone", and "disk" follows after that answer.
  const notice =
    canHear && allowed.microphone === undefined
      ? "microphone"
      : allowed.disk === undefined
        ? "disk"
        : undefined;
  const isPrepared = hasModel && hasDevice !== undefined;
  // React allows a component to set its own state while rendering, and renders it again at once.
  // The check of `hasBegun` keeps this from looping. A covering dialog, such as the settings in
  // which a model is set up, delays the start until it's closed.
  if (isPrepared && !notice && !isCovered && !hasBegun) setBegun(true);
  const mayListen = canHear && allowed.microphone === true;
  const { talk, probe, retry } = useOnboardingTalk({
    isWanted: hasBegun && !isOver,
    isPlanner,
    mayListen,
    mayProbe: allowed.disk === true,
    onComplete,
  });
  useEffect(() => {
    // Runs at the start, whenever a device is plugged in or removed, and again for each new talk.
    // Clearing the failure gives a microphone that failed earlier another chance: the speak toggle
    // is enabled again if a device is found.
    const look = () => {
      talk.store.setState({ hasMicrophoneFailed: false });
      void hasMicrophone().then(setHasDevice);
    };
    look();
    navigator.mediaDevices.addEventListener("devicechange", look);
    return () => navigator.mediaDevices.removeEventListener("devicechange", look);
  }, [talk]);
  const state = useStore(talk.store);
  const { queued } = state;
  // Messages that are still queued come before the text in the field: with "a" and "b" queued and
  // "c" typed, the draft is "a b c". Empty parts are dropped, so they leave no double spaces. The
  // first value of `text` is read from the same draft.
  useEffect(
    () => keepDraft("onboarding", [...queued.map(({ text }) => text), text].filter(Boolean).join(" ")),
    [queued, text],
  );

  useEffect(() => {
    if (isCovered || isOver) return;
    const onKey = ({ key }: KeyboardEvent) => {
      if (key !== "Escape") return;
      // Escape leaves the planner unless the voice is speaking, in which case it interrupts. In
      // the first run it only interrupts, and can't close the onboarding. The state is read when
      // the key is pressed, so the listener needn't be replaced each time `micState` changes.
      if (isPlanner && talk.store.getState().micState !== "speaking") onExit();
      else talk.interrupt();
    };
    // Listens in the capture phase. Otherwise, the Escape that closes a dialog would also reach this
    // listener, which is added again as soon as the dialog is closed.
    window.addEventListener("keydown", onKey, true);
    return () => window.removeEventListener("keydown", onKey, true);
  }, [isCovered, isOver, isPlanner, talk, onExit]);

  function answerNotice(kind: "microphone" | "disk", isAllowed: boolean): void {
    if (isAllowed) appStorage.setItem(ONBOARDING_FLAGS[kind], "true");
    // Replaces only the answered kind. The other one keeps its value, which may still be undefined
    // and bring up the next notice.
    setAllowed({ ...allowed, [kind]: isAllowed });
    // Cleared after a refusal too, because otherwise the notice would stay and keep the
    // conversation hidden.
    setWantsToSpeak(false);
    // During the conversation, only the microphone's notice can appear, after a press on the speak
    // toggle. The running talk took its options when it started, so it has to be told to switch.
    // Before the start, the answer reaches the talk through `mayListen` instead.
    if (hasBegun && isAllowed) talk.switchInput("speak");
  }
  // Leads the user to whatever is still missing: the voice settings if there's no recogniser, or
  // the notice if the microphone isn't allowed. Someone who refused earlier is therefore asked
  // again on pressing the toggle.
  function speak(): void {
    if (!canListen) showVoice();
    else if (allowed.microphone) talk.switchInput("speak");
    else setWantsToSpeak(true);
  }

  async function skip(): Promise<void> {
    onPickingFolder(true);
    // A failed dialog counts as a cancelled one: the folder is empty and the onboarding stays
    // open. Because the error is caught here, `onPickingFolder(false)` runs in that case too, and
    // the button works again.
    const folder = await openFolderDialog().catch(() => "");
    onPickingFolder(false);
    if (!folder) return;
    await openFolderAsProject(folder);
    onComplete();
  }

  function goOnWithout(): void {
    if (isPlanner) return onExit();
    onComplete();
  }

  // Builds one button of either pair. A name is compared with both modes, which works because the
  // pairs share no name. Before the talk has a conversation id, the buttons are disabled, as
  // there's nothing to switch yet.
  const toggle = (
    name: "speak" | "type" | "hear" | "read",
    ToggleIcon: Icon,
    onClick: () => void,
    hint?: string | false,
    isDisabled?: boolean,
  ) => (
    <button
      type="button"
      aria-pressed={name === state.inputMode || name === state.outputMode}
      disabled={!state.conversationId || isDisabled}
      title={hint || undefined}
      onClick={onClick}
    >
      <ToggleIcon size={14} /> {t(`common:companion.onboarding.${name}`)}
    </button>
  );
  // Requires `canListen`, because without a recogniser the speak toggle has to stay enabled: it
  // then opens the voice settings. An unfinished check, where `hasDevice` is undefined, doesn't
  // count as a missing microphone.
  const hasNoMicrophone = canListen && (hasDevice === false || state.hasMicrophoneFailed === true);
  const wayOn = hostOffers("account")
    ? "common:auth.continueWithoutSignIn"
    : "common:companion.onboarding.later";
  // A press on the speak toggle takes precedence. Other notices wait for `isPrepared`, because
  // `notice` may be "disk" while the check for a microphone is running and change to "microphone"
  // once it ends.
  const shownNotice = wantsToSpeak ? "microphone" : isPrepared && !hasBegun && notice;

  return (
    <div
      ref={overlay}
      role="dialog"
      tabIndex={-1}
      aria-label={t("common:companion.onboarding.label")}
      inert={isOver}
      onKeyDown={keepTab}
      data-leaving={isLeaving || undefined}
      className={styles.overlay}
      style={{ zIndex: isCovered ? zIndexLayers.landingSurface : zIndexLayers.companionOverlay }}
    >
      <div className={styles.aurora} />
      <header className={styles.bar}>
        <ProgramMenuButton>
          <b>{t("common:sidePanel.vantreAlt")}</b>
        </ProgramMenuButton>
        {hasBegun && (
          <>
            <fieldset aria-label={t("common:companion.onboarding.inputMode")}>
              {toggle(
                "speak",
                MicrophoneIcon,
                speak,
                hasNoMicrophone
                  ? t("common:companion.onboarding.noMicrophone")
                  : !canListen && t("common:companion.noRecognition"),
                hasNoMicrophone,
              )}
              {toggle("type", KeyboardIcon, () => talk.switchInput("type"))}
            </fieldset>
            <fieldset aria-label={t("common:companion.onboarding.outputMode")}>
              {toggle(
                "hear",
                SpeakerIcon,
                canSpeak ? () => talk.switchOutput("hear") : showVoice,
                !canSpeak && t("common:companion.onboarding.noVoice"),
              )}
              {toggle("read", FileIcon, () => talk.switchOutput("read"))}
            </fieldset>
          </>
        )}
      </header>
      <FindingsDeck findings={state.findings} />
      {probe && <ProbeGlyph probe={probe} />}
      <div className={styles.stage}>
        {!shownNotice && (
          <h1 className={styles.headline}>
            {t(`common:companion.onboarding.${mode}.before`)}{" "}
            <em>{t(`common:companion.onboarding.${mode}.accent`)}</em>
            {t(`common:companion.onboarding.${mode}.after`)}
          </h1>
        )}
        <OrbAnchor isActive={!isOver} />
        {shownNotice && (
          <PermissionNotice
            key={shownNotice}
            kind={shownNotice}
            onAnswer={(yes) => answerNotice(shownNotice, yes)}
          />
        )}
        {!hasModel && !hasBegun && (
          <>
            <p className={styles.lead}>{t("common:companion.onboarding.noModel")}</p>
            <button type="button" className={styles.primary} onClick={showModels}>
              {t("common:companion.onboarding.setUpModel")}
            </button>
          </>
        )}
        {hasBegun && !wantsToSpeak && (
          <ConversationArea talk={talk} state={state} text={text} setText={setText} />
        )}
        {(state.error || state.startError) && (
          <p role="alert" className={styles.error}>
            {state.error ?? state.startError}
          </p>
        )}
        {(state.error || state.startError) && state.log.length === 0 && (
          <div className={styles.buttons}>
            <button type="button" onClick={retry}>
              {t("common:buttons.retry")}
            </button>
            <button type="button" onClick={showModels}>
              {t("common:companion.onboarding.setUpModel")}
            </button>
          </div>
        )}
        <div className={`${styles.buttons} ${styles.ways}`}>
          <button
            type="button"
            aria-description={t("common:companion.onboarding.skipLabel")}
            // `aria-disabled` instead of `disabled`: the button gets the focus back when no folder was chosen.
            aria-disabled={isPickingFolder}
            onClick={() => !isPickingFolder && void skip()}
          >
            {t(`common:companion.onboarding.${isPickingFolder ? "opening" : "skip"}`)}
          </button>
          <button type="button" onClick={goOnWithout}>
            {t(isPlanner ? "common:buttons.cancel" : wayOn)}
          </button>
        </div>
      </div>
    </div>
  );
}

/** An empty element that reserves the space for the orb, the animated ball that stands for the companion. */
function OrbAnchor({ isActive }: { isActive: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = box.current;
    // Once the onboarding is over, nothing is measured any more, and the store keeps the last
    // place.
    if (!element || !isActive) return;
    const stage = element.parentElement ?? element;
    const measure = () => {
      const { x, y, width, height } = element.getBoundingClientRect();
      // The orb is drawn above everything and can't be clipped, so it's hidden when its place is scrolled out of view.
      const size = y < stage.getBoundingClientRect().top - 1 ? 0 : height;
      // The place is a square in the middle of the element's width. An element at x 100 that is
      // 200 wide and 160 high gives a square of 160 at x 120. Scrolled out of view, it gives size
      // 0 at x 200, which scales the orb to nothing. An element without height reports no place.
      if (height > 0)
        useOrbStageStore
          .getState()
          .setAnchorRect({ x: x + (width - size) / 2, y, width: size, height: size });
    };
    // Neighbours can move the element without changing its size, so its container and the page are observed too.
    const observer = new ResizeObserver(measure);
    // Needs no separate first call of `measure`, because a `ResizeObserver` begins by reporting
    // the observed elements that have a size.
    for (const part of [document.body, element, stage]) observer.observe(part);
    // Scrolling moves the element without resizing anything, so the observer wouldn't notice it.
    stage.addEventListener("scroll", measure);
    return () => {
      observer.disconnect();
      stage.removeEventListener("scroll", measure);
    };
  }, [isActive]);
  return <div ref={box} className={styles.anchor} />;
}
