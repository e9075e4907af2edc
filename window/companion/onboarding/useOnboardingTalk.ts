/*
 * Binds one conversation to one run of a React effect. Each run creates a talk and its probe, and
 * connects them to the workspace set-up and the orb before the talk starts, so that the listeners
 * are in place from the beginning. The cleanup ends them again. Components read the current pair
 * from state, and `retry` replaces it by starting another run.
 */
import { useEffect, useRef, useState } from "react";
import { COMPANION_NAME_SLOT, OUTCOME_SLOT } from "../../../contract";
import { useGlobalStore } from "../../core";
import { i18n } from "../../i18n";
import { useSpeechStatus } from "../../voice";
import { useOrbStageStore } from "../orb/orbStageStore";
import { activeModels } from "../session/activeModels";
import { createProbe, type Probe } from "./createProbe";
import { followWorkspace } from "./followWorkspace";
import { OnboardingTalk } from "./OnboardingTalk";

/**
 * Optional in both modes. The first run adds `STYLE_SLOTS`, while the planner leaves the user's
 * style of work out.
 */
const FOCUS_SLOTS = ["context", "starting_state", "audience", "driving_preference"].map(
  (name) => `current_focus.${name}`,
);
const STYLE_SLOTS = [
  "tempo",
  "context_appetite",
  "decision_style",
  "risk_appetite",
  "tone",
  "feedback_delivery",
].map((name) => `work_style.${name}`);

function speaksWell(): boolean {
  const { canSpeak, speak } = useSpeechStatus.getState();
  return canSpeak && !speak?.isSystemVoice;
}

interface TalkOptions {
  isWanted: boolean;
  isPlanner: boolean;
  mayListen: boolean;
  mayProbe: boolean;
  onComplete(): void;
}

/** Runs one conversation while `isWanted` is set. Changes of the other options apply only to the next one. */
export function useOnboardingTalk(options: TalkOptions) {
  const [attempt, setAttempt] = useState(0);
  // Starts with a talk that is never started, so that components have a store to read before the
  // first conversation. There's no probe until then.
  const [{ talk, probe }, setSession] = useState<{ talk: OnboardingTalk; probe?: Probe }>(() => ({
    talk: new OnboardingTalk(),
  }));
  // Holds the options of the latest render. The effect can read them without depending on them,
  // and the talk calls the current `onComplete` at its end, even if the parent has passed a new
  // one since the start.
  const latest = useRef(options);
  latest.current = options;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is a new conversation
  useEffect(() => {
    if (!options.isWanted) return;
    const { isPlanner, mayListen, mayProbe } = latest.current;
    const talk = new OnboardingTalk();
    const probe = createProbe(talk);
    setSession({ talk, probe });
    followWorkspace(talk, !isPlanner, () => latest.current.onComplete());
    // Passed as a function, so a change in loudness needs no update of the store.
    useOrbStageStore.setState({ getLevel: () => talk.voice.player.level() });
    const stopMood = talk.store.subscribe(({ micState }) => useOrbStageStore.setState({ micState }));
    void talk
      .start(
        {
          ...activeModels(),
          mode: mayListen ? "voice" : "text",
          requiredSlots: isPlanner ? [OUTCOME_SLOT] : [COMPANION_NAME_SLOT, OUTCOME_SLOT],
          optionalSlots: isPlanner ? FOCUS_SLOTS : [...FOCUS_SLOTS, ...STYLE_SLOTS],
          voice: useGlobalStore.getState().companionConfig.defaultVoice,
          probeInFlight: mayProbe,
          freshStart: isPlanner,
          language: i18n.language,
          workspaceOffer: {
            question: i18n.t("common:companion.onboarding.offer.question"),
            options: (["yes", "no"] as const).map((name) => ({
              label: i18n.t(`common:companion.onboarding.offer.${name}`),
            })),
          },
        },
        // The operating system's voice makes a poor first impression, so it's off until the user switches it on.
        speaksWell(),
      )
      .then((started) => {
        // A resumed conversation shows the stored findings instead of running the research, even
        // if `mayProbe` is set. If the start gave no result, neither happens.
        if (started?.resumed) return probe.recall();
        if (started && mayProbe) probe.run();
      });
    // React runs this before the effect's next run, so after a retry the old talk is told to end
    // before the new one is created.
    return () => {
      stopMood();
      probe.end();
      talk.end();
    };
  }, [options.isWanted, attempt]);

  return { talk, probe, retry: () => setAttempt(attempt + 1) };
}
