import type { PermissionInfo } from "../../../contract";
import type { ToolPermissionHandler } from "../tools/toolViewModel";
import { CommandContent } from "./CommandContent";
import { tokenizeCommandForPermission } from "./commandTokens";
import { PermissionContent } from "./PermissionContent";
import styles from "./PermissionContent.module.css";
import { PermissionShell } from "./PermissionShell";
import { isDangerous, isOutsideProject, PermissionWarnings } from "./PermissionWarnings";

interface ToolPermissionPromptProps {
  info: PermissionInfo;
  onResponse: ToolPermissionHandler;
  scopeLength: number;
  setScopeLength(length: number): void;
}

/** Asks for consent to a tool call, below its row. */
export function ToolPermissionPrompt({ info, onResponse, ...scope }: ToolPermissionPromptProps) {
  const commandScope =
    info.type === "bash"
      ? tokenizeCommandForPermission(info.fullCommand).tokens.slice(0, scope.scopeLength).join(" ")
      : undefined;
  return (
    <PermissionShell
      testId="permission-modal"
      wrapContent={false}
      isExternal={
        isDangerous(info) || isOutsideProject(info) || (info.type === "routine" && info.destructive === true)
      }
      hideAlwaysAllow={isDangerous(info) || info.type === "routine"}
      onDeny={(reason) => onResponse(false, false, reason)}
      onApprove={() => onResponse(true, false, undefined, commandScope)}
      onAlwaysAllow={() => onResponse(true, true, undefined, commandScope)}
    >
      <div className={styles.body}>
        <PermissionWarnings info={info} />
        {info.type === "bash" ? <CommandContent info={info} {...scope} /> : <PermissionContent info={info} />}
      </div>
    </PermissionShell>
  );
}
