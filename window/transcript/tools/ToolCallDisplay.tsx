/*
 * Chooses how one tool call appears: as a skill card, as a question for the user, or as a row with
 * optional details below. The question path also keeps two stores in step, one listing the
 * questions on display and one holding the drafts of answers. For a row, readToolCallFacts derives
 * the display data once, and both the pill and the output read from it.
 */
import { memo, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { PathPill } from "../mentions/PathPill";
import { ToolPermissionPrompt } from "../permissions/ToolPermissionPrompt";
import { AskedQuestions } from "../questions/AskedQuestions";
import { useQuestionDraftStore } from "../questions/questionDraftStore";
import { useQuestionHostStore } from "../questions/questionHostStore";
import type { ModelSize } from "../status/modelColors";
import { parseJsonObject } from "./parseJsonObject";
import { SkillActivationCard } from "./results/SkillActivationCard";
import styles from "./ToolCallDisplay.module.css";
import { ToolOutput } from "./ToolOutput";
import { ToolPill } from "./ToolPill";
import { readToolCallFacts, type SystemDenial } from "./toolCallFacts";
import { isQuestionCall, type ToolViewModel } from "./toolViewModel";

interface ToolCallDisplayProps {
  tool: ToolViewModel;
  /** decides the colour of the tool's name while the call is running */
  modelType?: ModelSize;
}

/** A tool call of a reply: its row, and below it a question for the user or the output. */
export const ToolCallDisplay = memo(({ tool, modelType = "large" }: ToolCallDisplayProps) => {
  // A call whose input doesn't parse or has no name, perhaps because it's still incomplete, falls
  // through to the ordinary row.
  const skill = tool.toolName === "invoke_skill" ? parseJsonObject(tool.input) : undefined;
  const { permissionInfo: info, onPermissionResponse: respond } = tool;
  // Needs a callback for the answer. Without one, the call is displayed as a plain row that can't
  // be answered.
  const question =
    tool.state === "pending_permission" && info?.type === "question" && respond ? info : undefined;
  // Runs before the returns below, so that the hooks keep their order and the question is
  // unregistered when the call moves on to another view.
  useQuestionHost(tool, question !== undefined);

  if (typeof skill?.name === "string" && skill.name)
    return (
      <SkillActivationCard
        name={skill.name}
        version={typeof skill.version === "string" ? skill.version : undefined}
        output={tool.output ?? ""}
        error={tool.error}
      />
    );
  if (question)
    return (
      <AskedQuestions
        id={tool.id}
        requestId={tool.permissionRequestId ?? tool.id}
        info={question}
        onAnswer={(answers) => respond?.(true, false, undefined, undefined, undefined, answers)}
      />
    );
  // A component of its own, so its open and closed state starts fresh when a question turns into a
  // row.
  return <ToolCall tool={tool} modelType={modelType} />;
});

/** Registers that the question is shown here, and deletes its draft once it's answered. */
function useQuestionHost(tool: ToolViewModel, isAsking: boolean): void {
  const { id, state } = tool;
  const isQuestion = isQuestionCall(tool);
  const wasPending = useRef(false);
  useLayoutEffect(() => {
    // The cleanup removes the id when the question stops being asked, when the id changes and on
    // unmount, so each add is matched by a remove.
    if (!isAsking) return;
    useQuestionHostStore.getState().add(id);
    return () => useQuestionHostStore.getState().remove(id);
  }, [id, isAsking]);
  useLayoutEffect(() => {
    if (!isQuestion) return;
    // Clears the draft just when this component has seen the call pending and then sees it leave
    // that state. Unmounting during the question keeps the draft, and a call first seen finished
    // doesn't touch the store.
    if (state === "pending_permission") wasPending.current = true;
    else if (wasPending.current) useQuestionDraftStore.getState().clearDraft(id);
  }, [id, state, isQuestion]);
}

function ToolCall({ tool, modelType }: Required<ToolCallDisplayProps>) {
  // A failed command that the user ran opens at once, since nothing else shows the reason.
  const [isOutputOpen, setOutputOpen] = useState(tool.id.startsWith("builtin-") && tool.state === "error");
  const [areFilesOpen, setFilesOpen] = useState(false);
  const { toolName, input, subject, state, output, error, liveOutput } = tool;
  const { t } = useTranslation();
  // Serves as the dependency list: React compares its entries, not the array, so a new array on
  // each render does no harm. A further field that changes the facts has to be added here, or the
  // row would show old data. The translation function is included so that a new language refreshes
  // the texts.
  const told = [toolName, input, subject, state, output, error, liveOutput, t];
  // biome-ignore lint/correctness/useExhaustiveDependencies: the other fields of the call don't change what is shown
  const facts = useMemo(() => readToolCallFacts(tool), told);
  // A batch shows its own list of files in the output, so the plain list of paths is left out for
  // it.
  const { filePaths, content, given, pictures, denial, batch } = facts;
  // A command in the background has only the file that it prints into.
  const hasOutput = Boolean(content || given || pictures.length || (state === "done" && tool.outputFile));
  if (!toolName && !facts.summary) return null;

  // Files and output have separate flags, and one click flips whichever parts exist. When there
  // are file paths, the arrow follows the file list.
  const toggle = () => {
    if (filePaths) setFilesOpen(!areFilesOpen);
    if (hasOutput) setOutputOpen(!isOutputOpen);
  };
  const { permissionInfo, onPermissionResponse } = tool;
  // A question is left out because the permission prompt isn't meant for it: with a callback, it
  // has already been shown as AskedQuestions above.
  const asksPermission =
    state === "pending_permission" && permissionInfo && permissionInfo.type !== "question";

  return (
    <div className={styles.call} data-component="ToolCallDisplay">
      <ToolPill
        tool={tool}
        facts={facts}
        modelType={modelType}
        isOpen={filePaths ? areFilesOpen : isOutputOpen}
        onToggle={hasOutput || filePaths ? toggle : undefined}
      />
      {denial && <DenialHint denial={denial} />}
      {filePaths && areFilesOpen && !batch && (
        <div className={styles.paths}>
          {filePaths.map((path) => (
            <PathPill key={path} path={path} />
          ))}
        </div>
      )}
      {asksPermission && onPermissionResponse && (
        <ToolPermissionPrompt
          callId={tool.id}
          info={permissionInfo}
          args={tool.parameters}
          onResponse={onPermissionResponse}
        />
      )}
      {hasOutput && isOutputOpen && <ToolOutput tool={tool} facts={facts} />}
    </div>
  );
}

/**
 * The denial names the host method that opens the matching settings. If the host API or that
 * method is missing, the click does nothing.
 */
function DenialHint({ denial: { text, opener } }: { denial: SystemDenial }) {
  const { t } = useTranslation();
  return (
    <div className={styles.denial}>
      {text}
      <Button small onClick={() => void window.hostAPI?.[opener]?.()}>
        {t("chat:toolCall.openSystemSettings")}
      </Button>
    </div>
  );
}
