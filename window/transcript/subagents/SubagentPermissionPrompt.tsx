import { isRecord, type PermissionRequest } from "../../../contract";
import { useTranslation } from "../../i18n";
import { PermissionButton } from "../permissions/PermissionButton";
import styles from "./SubagentPermissionPrompt.module.css";
import { useSubagentPermissionStore } from "./subagentPermissionStore";

interface SubagentPermissionPromptProps {
  subagentChatId: string | undefined;
  subagentName?: string;
}

const DENIAL = "User denied subagent permission request.";

/** The oldest open request of a running agent. */
export function SubagentPermissionPrompt({ subagentChatId, subagentName }: SubagentPermissionPromptProps) {
  const { t } = useTranslation();
  useSubagentPermissionStore(({ _revision }) => _revision);
  const { getForAgent, respond } = useSubagentPermissionStore.getState();
  const request = getForAgent(subagentChatId).at(0);
  if (!request) return null;
  const { requestId, toolCall } = request;
  const { preview, canRemember } = describe(request);
  const name = request.subagentName || subagentName || "Agent";
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: only keeps clicks from the card around it
    <div className={styles.prompt} onClick={(event) => event.stopPropagation()}>
      <div className={styles.header}>
        {t("chat:subagent.permission.required")} ·{" "}
        <code>{t("chat:subagentPermissionPrompt.agentLabel", { name })}</code>
      </div>
      <div>
        {t("chat:subagent.permission.wantsToRun")} <code>{toolCall?.name ?? "tool"}</code>
      </div>
      {preview && <pre className={styles.preview}>{preview}</pre>}
      <div className={styles.buttons}>
        <PermissionButton
          variant="yes"
          onClick={() => respond(requestId, { approved: true, saveToChat: false })}
        >
          {t("common:buttons.approve")}
        </PermissionButton>
        {canRemember && (
          <PermissionButton
            variant="outline"
            title={t("chat:subagent.permission.alwaysAllowTooltip")}
            onClick={() => respond(requestId, { approved: true, saveToChat: true })}
          >
            {t("common:buttons.alwaysAllow")}
          </PermissionButton>
        )}
        <PermissionButton
          variant="no"
          onClick={() => respond(requestId, { approved: false, denialReason: DENIAL })}
        >
          {t("common:buttons.deny")}
        </PermissionButton>
      </div>
    </div>
  );
}

function describe({ permissionInfo: info, toolCall }: PermissionRequest): {
  preview?: string;
  canRemember: boolean;
} {
  switch (info?.type) {
    case "bash":
      return { preview: info.fullCommand || info.command, canRemember: true };
    case "file_editing":
      return { preview: info.filepath, canRemember: true };
    case "directory":
      return { preview: info.directory, canRemember: true };
    case "read_only":
      return { preview: info.filepath, canRemember: false };
    case "question":
      return { preview: info.prompt, canRemember: false };
    default: {
      const args = isRecord(toolCall?.args) ? toolCall.args : {};
      const first = args.command ?? args.file_path ?? args.path ?? args.url;
      return { preview: typeof first === "string" ? first : undefined, canRemember: true };
    }
  }
}
