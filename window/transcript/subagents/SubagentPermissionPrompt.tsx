import { useRef } from "react";
import { isRecord, type PermissionRequest } from "../../../contract";
import { useTranslation } from "../../i18n";
import { useAnswerFocus } from "../answering/useAnswerFocus";
import { PermissionButton } from "../permissions/PermissionButton";
import { isDangerous, PermissionWarnings } from "../permissions/PermissionWarnings";
import styles from "./SubagentPermissionPrompt.module.css";
import { useSubagentPermissionStore } from "./subagentPermissionStore";

interface SubagentPermissionPromptProps {
  subagentChatId: string | undefined;
  subagentName?: string;
}

const DENIAL = "User denied subagent permission request.";

/** The oldest open request of a running agent. */
export function SubagentPermissionPrompt({ subagentChatId, subagentName }: SubagentPermissionPromptProps) {
  useSubagentPermissionStore(({ _revision }) => _revision);
  const { getForAgent, respond } = useSubagentPermissionStore.getState();
  const request = getForAgent(subagentChatId).at(0);
  if (!request) return null;
  return (
    <Prompt
      key={request.requestId}
      request={request}
      name={request.subagentName || subagentName || "Agent"}
      onAnswer={(answer) => respond(request.requestId, answer)}
    />
  );
}

interface PromptProps {
  request: PermissionRequest;
  name: string;
  onAnswer(answer: { approved: boolean; saveToChat?: boolean; denialReason?: string }): void;
}

function Prompt({ request, name, onAnswer }: PromptProps) {
  const { t } = useTranslation();
  const prompt = useRef<HTMLDivElement>(null);
  const guardKeys = useAnswerFocus(prompt, '[data-variant="yes"]');
  const { toolCall, permissionInfo } = request;
  const { preview, canRemember } = describe(request);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: only keeps clicks from the card around it
    <div
      ref={prompt}
      className={styles.prompt}
      onClick={(event) => event.stopPropagation()}
      onKeyDownCapture={guardKeys}
    >
      <div className={styles.header}>
        {t("chat:subagent.permission.required")} ·{" "}
        <code>{t("chat:subagentPermissionPrompt.agentLabel", { name })}</code>
      </div>
      <div>
        {t("chat:subagent.permission.wantsToRun")} <code>{toolCall?.name ?? "tool"}</code>
      </div>
      <PermissionWarnings info={permissionInfo} />
      {preview && <pre className={styles.preview}>{preview}</pre>}
      <div className={styles.buttons}>
        <PermissionButton variant="yes" onClick={() => onAnswer({ approved: true, saveToChat: false })}>
          {t("common:buttons.approve")}
        </PermissionButton>
        {canRemember && !isDangerous(permissionInfo) && (
          <PermissionButton
            variant="outline"
            title={t("chat:subagent.permission.alwaysAllowTooltip")}
            onClick={() => onAnswer({ approved: true, saveToChat: true })}
          >
            {t("common:buttons.alwaysAllow")}
          </PermissionButton>
        )}
        <PermissionButton variant="no" onClick={() => onAnswer({ approved: false, denialReason: DENIAL })}>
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
