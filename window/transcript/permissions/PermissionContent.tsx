/*
 * Puts a request into words twice: what the call is about to do, and how far "Always Allow" would
 * reach. Both choose their text by `info.type`. `WholeAct` shows the second only for requests that
 * can be allowed for good, and sends commands to `CommandContent` instead.
 */
import type { PermissionInfo } from "../../../contract";
import { useIsStudioMode } from "../../core";
import { localizeHostText, useTranslation } from "../../i18n";
import { LongText, showHidden } from "../../kit";
import { FoldedCode } from "./FoldedCode";
import styles from "./PermissionContent.module.css";

/** What a call wants to do. Commands and questions have their own views. */
export function PermissionContent({ info }: { info: PermissionInfo }) {
  const isStudio = useIsStudioMode();
  const preview = info.type === "browser_script" && info.scriptPreview && (
    <div className={styles.preview}>
      <LongText>
        {showHidden(info.isCode ? info.scriptPreview : localizeHostText(info.scriptPreview))}
      </LongText>
    </div>
  );
  // Only real code is folded, and only in the studio. A preview that is host text stays open,
  // since it is meant to be read.
  const isFolded = isStudio && info.type === "browser_script" && info.isCode;
  return (
    <>
      <div className={styles.text}>
        <LongText>{showHidden(useDescription(info))}</LongText>
      </div>
      {isFolded ? <FoldedCode>{preview}</FoldedCode> : preview}
    </>
  );
}

/** What "Always Allow" would cover. Commands have their own view. */
export function CoveredForGood({ info }: { info: PermissionInfo }) {
  const { t } = useTranslation();
  const covered = coveredBy(info);
  return (
    <div className={styles.covered}>
      {covered === undefined
        ? t("chat:fileEdit.coversProject")
        : t("chat:toolCall.permission.bash.coversStarts", { commands: showHidden(covered) })}
    </div>
  );
}

/** What "Always Allow" would cover; nothing means all files of the project. */
function coveredBy(info: PermissionInfo): string | undefined {
  // Undefined and an empty string differ here: undefined selects the sentence about the whole
  // project, while a string is put into the sentence about what is covered. An edit outside the
  // project therefore has to name its file.
  switch (info.type) {
    case "file_editing":
      return info.isExternal ? info.filepath : undefined;
    case "directory":
      return info.directory;
    case "read_only":
      return `${info.toolName} …`;
    case "mcp_tool":
      return `${info.serverName} ${info.toolName} …`;
    case "browser_script":
      // `canBeAllowedForGood` already rules out a missing site, so the fallback isn't reached from
      // `WholeAct`. A site with an http scheme gets "/…" appended. For a file, scheme and host are
      // cut off and the rest is decoded: the path /tmp/a%20b.html reads /tmp/a b.html.
      return coveredPages(info.site ?? "");
    default:
      return "";
  }
}

/** All pages of a site, or a single file. */
const coveredPages = (site: string): string =>
  site.startsWith("http") ? `${site}/…` : decodeURI(site.replace(/^[\w-]+:\/\/[^/]*/, ""));

/**
 * Uses a hook, so `PermissionContent` has to call it on every render, outside any condition.
 */
function useDescription(info: PermissionInfo): string {
  const { t } = useTranslation();
  switch (info.type) {
    case "file_editing": {
      const actions = {
        create: "chat:toolCall.permission.action.create",
        overwrite: "chat:toolCall.permission.action.overwrite",
        edit: "common:buttons.edit",
      } as const;
      // An action without an entry in the table is worded as an edit.
      return `${t(actions[info.action] ?? actions.edit)}: ${info.filepath}`;
    }
    case "directory": {
      const operations = {
        read: "chat:toolCall.permission.directory.readFrom",
        write: "chat:toolCall.permission.directory.writeTo",
      } as const;
      const operation = operations[info.operation] ?? "chat:toolCall.permission.directory.editFilesIn";
      return `${t(operation)}: ${info.directory}`;
    }
    case "read_only":
      return `${info.toolName}: ${info.description}`;
    case "mcp_tool":
      return t("chat:toolCall.permission.mcp.callTool", {
        serverName: info.serverName,
        toolName: info.toolName,
      });
    case "screenshot":
    case "routine":
      return localizeHostText(info.description);
    case "browser_script":
      return localizeHostText(info.scriptDescription);
    default:
      return "";
  }
}
