/*
 * Composes the full view of a request: warnings, a sentence or description, the proposed change,
 * the remaining arguments and the reach of "Always Allow". `purposeOf` decides how much of that is
 * folded. `toldOf` tells `CallArguments` what needn't be repeated, so it has to stay in step with
 * what the views print.
 */
import type { ReactNode } from "react";
import type { PermissionInfo } from "../../../contract";
import { useIsStudioMode } from "../../core";
import { ProposedChange } from "../../edits";
import { useTranslation } from "../../i18n";
import { ReadingArea, showHidden } from "../../kit";
import { CallArguments } from "./CallArguments";
import { CommandContent, type CommandScope, CoveredCommands } from "./CommandContent";
import { FoldedCode } from "./FoldedCode";
import { CoveredForGood, PermissionContent } from "./PermissionContent";
import styles from "./PermissionContent.module.css";
import { canBeAllowedForGood, PermissionWarnings } from "./PermissionWarnings";
import { descriptionOf, purposeOf } from "./purposeOf";

interface WholeActProps {
  info: PermissionInfo;
  args: unknown;
  /** set if the user may limit "Always Allow" to the first words of a command */
  scope?: CommandScope;
  /** replaces the usual description */
  children?: ReactNode;
}

/** Everything that the user would allow. Every request for consent shows the call with this component. */
export function WholeAct({ info, args, scope, children }: WholeActProps) {
  const { t } = useTranslation();
  const isStudio = useIsStudioMode();
  // Three cases matter. Undefined folds nothing. A sentence is shown in place of `words`, which
  // move into the fold with `content`. An empty string leaves `words` visible and folds only
  // `content`. Testing merely for truthiness would merge the first and last.
  const purpose = purposeOf(info, args, isStudio);
  // In the studio, a command without a purpose still gets its own description as a sentence, but
  // the command stays visible below it.
  const sentence = purpose ?? (isStudio && info.type === "bash" ? descriptionOf(args) : undefined);
  const words =
    children ??
    (info.type === "bash" ? <CommandContent info={info} scope={scope} /> : <PermissionContent info={info} />);
  const content = (
    <>
      {info.type === "file_editing" && info.changed && (
        <ProposedChange path={info.filepath} {...info.changed} />
      )}
      <CallArguments args={args} told={toldOf(info, args)} />
    </>
  );
  // The reach of "Always Allow" depends on the same check with which both dialogs hide that
  // button, so the two appear together.
  return (
    <div className={styles.body}>
      <PermissionWarnings info={info} />
      <ReadingArea className={styles.act}>
        {sentence && <p className={styles.purpose}>{showHidden(sentence)}</p>}
        {!purpose && words}
        {info.type === "file_editing" && info.starts && (
          <p className={styles.purpose}>{t("chat:fileEdit.alsoStarts")}</p>
        )}
        {purpose === undefined ? (
          content
        ) : (
          <FoldedCode>
            {purpose && words}
            {content}
          </FoldedCode>
        )}
      </ReadingArea>
      {canBeAllowedForGood(info) &&
        (info.type === "bash" ? (
          <CoveredCommands info={info} scope={scope} />
        ) : (
          <CoveredForGood info={info} />
        ))}
    </div>
  );
}

/** The arguments that the description above them already shows in full. */
function toldOf(info: PermissionInfo, args: unknown): unknown[] {
  // Missing arguments count as an empty list.
  const all = Object.values((args as Record<string, unknown> | undefined) ?? {});
  switch (info.type) {
    case "mcp_tool":
      // The description names just the server and the tool, so every argument still has to be
      // listed.
      return [];
    case "routine":
      return all;
    case "file_editing":
      // With a proposed change on screen the arguments would repeat it. Without one, only the path
      // is known from above, and the others are listed.
      return info.changed ? all : [info.filepath];
    case "bash":
      return [info.fullCommand, (args as { description?: unknown } | undefined)?.description];
    case "directory":
      // With "/a" as the directory, `{ path: "/a", deep: true }` lists only `deep`.
      return [info.directory];
    case "read_only":
      return [info.description, info.filepath];
    case "browser_script":
      return all;
    default:
      return [];
  }
}
