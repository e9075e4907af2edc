import { useEffect } from "react";
import { useSpeechStatus } from "../../voice";
import { hasMicrophone } from "../audio/VoiceLoop";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { openPanelSession } from "./openPanelSession";
import { hangUp, noteMicrophone, type TalkMode, useCompanionTalkStore } from "./talkStore";

const { getState, setState } = useCompanionTalkStore;

/** The mode that the user has chosen, else voice if it's available. */
export function useTalkMode(): { mode: TalkMode; hears: boolean; canListen: boolean } {
  const { chosenMode, hasMicrophone } = useCompanionTalkStore();
  const canListen = useSpeechStatus((speech) => speech.canListen);
  const mode = chosenMode ?? (canListen && hasMicrophone !== false ? "voice" : "text");
  return { mode, hears: mode === "voice" && canListen && hasMicrophone === true, canListen };
}

function followMicrophones(): () => void {
  const look = () => hasMicrophone().then(noteMicrophone);
  void look().then(() => {
    // If there was no microphone at the start, one that is plugged in later isn't opened automatically.
    if (!getState().hasMicrophone) setState(({ chosenMode = "text" }) => ({ chosenMode }));
  });
  navigator.mediaDevices.addEventListener("devicechange", look);
  return () => navigator.mediaDevices.removeEventListener("devicechange", look);
}

/**
 * Keeps the conversation running, whether or not its panel is shown. While the panel is hidden, the microphone is off,
 * unless `hearsOnBehind` is set.
 */
export function CompanionTalk({ projectPath }: { projectPath: string }) {
  const { attempt, session, isInSight, hearsOnBehind } = useCompanionTalkStore();
  const hears = useTalkMode().hears && (isInSight || hearsOnBehind);
  useEffect(followMicrophones, []);
  useEffect(() => hangUp, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is a new conversation
  useEffect(() => {
    const opened = openPanelSession(projectPath, hangUp, getState().asksAgain);
    setState({ session: opened, asksAgain: false });
    return () => {
      opened.close();
      // If the panel is hidden, the conversation ends with its project, unless the user asked the companion to open the
      // next one.
      if (!getState().isInSight && !getCompanionSessionController().isTakenAlong()) hangUp();
    };
  }, [projectPath, attempt]);
  useEffect(() => {
    session?.setVoice(hears);
    setState({ hears });
  }, [session, hears]);
  return null;
}
