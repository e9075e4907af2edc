/*
 * Asks the user to decide on an agent's pending permission request and sends the answer back
 * through the permission store. The outer component picks one request for the agent's chat, and
 * the inner one draws it either as a set of questions or as a tool call to approve. Answering
 * removes the request from the store, which raises the revision, and the next render shows the
 * following request or nothing.
 */
import { useRef } from "react";
import { type PermissionRequest, type PermissionResponse, parseMcpToolName } from "../../../contract";
import { useTranslation } from "../../i18n";
import { useAnswerFocus } from "../answering/useAnswerFocus";
import { PermissionButton } from "../permissions/PermissionButton";
import { canBeAllowedForGood } from "../permissions/PermissionWarnings";
import { WholeAct } from "../permissions/WholeAct";
import { AskedQuestions } from "../questions/AskedQuestions";
import styles from "./SubagentPermissionPrompt.module.css";
import { useSubagentPermissionStore } from "./subagentPermissionStore";

interface SubagentPermissionPromptProps {
  subagentChatId: string | undefined;
  subagentName?: string;
}

/**
 * Goes out as the denial reason when the user presses the deny button.
 */
const DENIAL = "User denied subagent permission request.";

export function SubagentPermissionPrompt({ subagentChatId, subagentName }: SubagentPermissionPromptProps) {
  // The value is thrown away, but the subscription matters: the requests are read through getState
  // below, which doesn't cause a render by itself. Without this line a new or answered request
  // wouldn't update the prompt.
  useSubagentPermissionStore(({ _revision }) => _revision);
  const { getForAgent, respond } = useSubagentPermissionStore.getState();
  // Requests are held oldest first, so this takes the one that has waited longest. With three
  // waiting, the second appears after the first is answered. The request id serves as the key, so
  // each request gets a fresh Prompt and no state carries over from the last one.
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
  /**
   * The request id is left out because the outer component adds it when it calls respond.
   */
  onAnswer(answer: Omit<PermissionResponse, "requestId">): void;
}

function Prompt({ request, name, onAnswer }: PromptProps) {
  const { t } = useTranslation();
  const prompt = useRef<HTMLDivElement>(null);
  const { toolCall, permissionInfo: info, requestId } = request;
  // A request may come without a tool call, so a plain word stands in to give the parser a string.
  const { isMcp, serverName, toolName } = parseMcpToolName(toolCall?.name ?? "tool");
  // Questions are approved by answering them, so they get no approve button, and the focus
  // handling that looks for that button is left off as well.
  const isQuestion = info.type === "question";
  const label = t(isQuestion ? "chat:toolCall.questionHeader" : "chat:subagent.permission.required");
  const { leadBack, announcement } = useAnswerFocus(prompt, '[data-variant="yes"]', `${label} · ${name}`);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: keeps clicks from reaching the card around it
    <div
      ref={prompt}
      className={styles.prompt}
      data-asks
      onClick={(event) => event.stopPropagation()}
      onKeyDownCapture={isQuestion ? undefined : leadBack}
    >
      {!isQuestion && announcement}
      <div className={styles.header}>
        {label} · <code>{t("chat:subagentPermissionPrompt.agentLabel", { name })}</code>
      </div>
      {isQuestion ? (
        <AskedQuestions
          id={requestId}
          requestId={requestId}
          info={info}
          onAnswer={(userAnswers) => onAnswer({ approved: true, userAnswers })}
        />
      ) : (
        <>
          <div>
            {t("chat:subagent.permission.wantsToRun")}{" "}
            <code>{isMcp ? `${serverName} ${toolName}` : toolCall?.name}</code>
          </div>
          <WholeAct info={info} args={toolCall?.args} />
        </>
      )}
      <div className={styles.buttons}>
        <PermissionButton variant="no" onClick={() => onAnswer({ approved: false, denialReason: DENIAL })}>
          {t("common:buttons.deny")}
        </PermissionButton>
        {!isQuestion && (
          <PermissionButton variant="yes" onClick={() => onAnswer({ approved: true, saveToChat: false })}>
            {t("common:buttons.approve")}
          </PermissionButton>
        )}
        {canBeAllowedForGood(info) && (
          <PermissionButton
            variant="outline"
            title={t("chat:subagent.permission.alwaysAllowTooltip")}
            onClick={() => onAnswer({ approved: true, saveToChat: true })}
          >
            {t("common:buttons.alwaysAllow")}
          </PermissionButton>
        )}
      </div>
    </div>
  );
}
