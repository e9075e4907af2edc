/*
 * Connects the frame, the view of the call and the handler for the answer. The handler's first
 * argument says whether the call may run, the second whether that holds for good.
 */
import { useState } from "react";
import type { PermissionInfo } from "../../../contract";
import type { ToolPermissionHandler } from "../tools/toolViewModel";
import { PermissionShell } from "./PermissionShell";
import { canBeAllowedForGood, isDangerous, isOutsideProject } from "./PermissionWarnings";
import { WholeAct } from "./WholeAct";

interface ToolPermissionPromptProps {
  callId: string;
  info: PermissionInfo;
  args: unknown;
  onResponse: ToolPermissionHandler;
}

/** Asks for consent to a tool call, below the call's row. */
export function ToolPermissionPrompt({ callId, info, args, onResponse }: ToolPermissionPromptProps) {
  // Undefined until the user clicks a word; the views then use each program's own `length`.
  // Afterwards it holds one number per program, and zeros mean exactly this command. Both Yes and
  // "Always Allow" pass it on.
  const [commandScope, setScope] = useState<number[]>();
  return (
    <PermissionShell
      callId={callId}
      testId="permission-modal"
      wrapContent={false}
      isExternal={
        isDangerous(info) || isOutsideProject(info) || (info.type === "routine" && info.destructive === true)
      }
      hideAlwaysAllow={!canBeAllowedForGood(info)}
      onDeny={(reason) => onResponse(false, false, reason)}
      onApprove={() => onResponse(true, false, undefined, commandScope)}
      onAlwaysAllow={() => onResponse(true, true, undefined, commandScope)}
    >
      <WholeAct info={info} args={args} scope={{ lengths: commandScope, setLengths: setScope }} />
    </PermissionShell>
  );
}
