/*
 * Connects the mode switch to the current chat: the value comes from its prompt fields, a choice
 * goes to the prompt store, and the switch is locked while a reply is generated. An effect watches
 * for the text going from blank to filled and starts the shake, which the end of the animation
 * resets.
 */
import { useEffect, useRef, useState } from "react";
import { usePromptInputStore } from "../../chat";
import { useIsChatEmpty, useSessionIsGeneratingSelector } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { StudioComposerModeTrack } from "./StudioComposerModeTrack";

/** Shakes when the user starts the first message without having chosen a mode. */
export function StudioModeTrackForChat({ isCondensed }: { isCondensed: boolean }) {
  const { chatId } = useComposer();
  const isGenerating = useSessionIsGeneratingSelector();
  const isNew = useIsChatEmpty();
  const isPicked = usePromptField(chatId, "studioModePicked");
  const hasText = usePromptField(chatId, "text").trim() !== "";
  // Starts with the current state, so that a draft that is already there on mount doesn't cause a
  // shake.
  const hadText = useRef(hasText);
  const [isShaking, setShaking] = useState(false);
  useEffect(() => {
    if (hasText && !hadText.current && isNew && !isPicked) setShaking(true);
    // Has to follow the check, which needs the previous value. Further typing then doesn't shake
    // again until the text has been blank.
    hadText.current = hasText;
  }, [hasText, isNew, isPicked]);

  return (
    <StudioComposerModeTrack
      value={usePromptField(chatId, "studioMode")}
      onChange={(mode) => usePromptInputStore.getState().setStudioMode(mode)}
      isCondensed={isCondensed}
      isShaking={isShaking}
      onShakeEnd={() => setShaking(false)}
      disabled={isGenerating}
    />
  );
}
