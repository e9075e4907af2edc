/*
 * Lays out the composer's controls in one row, with voice and attachments first and the model and
 * send controls on the right. Two facts decide what else appears: whether the chat counts as
 * Studio and whether its workflow is agentic.
 */
import { useIsStudioMode } from "../../core";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { ModelPlace } from "../models/ModelPlace";
import { PermissionModeToggle, type PermissionModeToggleProps } from "../permissionMode/PermissionModeToggle";
import { StudioModeTrackForChat } from "../studioMode/StudioModeTrackForChat";
import { PromptTokenRing } from "../tokens/PromptTokenRing";
import { AttachButton } from "./AttachButton";
import { CompactButton } from "./CompactButton";
import styles from "./ControlsRow.module.css";
import { SendArea } from "./SendArea";
import { VoiceButton } from "./VoiceButton";
import { WorkflowModeToggle } from "./WorkflowModeToggle";

export function ControlsRow(permission: PermissionModeToggleProps) {
  const { chatId, isCondensed } = useComposer();
  const isStudioShown = useIsStudioMode();
  const home = usePromptField(chatId, "workspaceMode");
  // The chat's own `workspaceMode` wins; the mode on screen counts only when that field is empty.
  // A chat set to "studio" thus keeps its Studio controls while `isStudioShown` is false.
  const isStudio = home ? home === "studio" : isStudioShown;
  const isAgentic = usePromptField(chatId, "workflowMode") !== "manual";
  return (
    <div className={styles.row}>
      <VoiceButton />
      <Separator />
      <AttachButton />
      <Separator />
      {!isStudio && <WorkflowModeToggle />}
      {isStudio && isAgentic && <StudioModeTrackForChat isCondensed={isCondensed} />}
      {isAgentic && (
        <>
          <Separator />
          <PermissionModeToggle {...permission} />
        </>
      )}
      <div className={styles.right}>
        {!isStudio && <CompactButton />}
        <ModelPlace tokenCircle={<PromptTokenRing />} />
        <SendArea />
      </div>
    </div>
  );
}

/**
 * Declared below its use, which works because it's read only on render, after the module has
 * loaded.
 */
const Separator = () => <span className={styles.separator} />;
