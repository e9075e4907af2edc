/*
 * Turns a user's message into React nodes in three passes, each working on what the one before
 * left as text. Skill calls are cut out first, the text between them is split into mention tokens,
 * and the remaining plain text is searched for typed paths. The caller's map supplies the full
 * paths of file and folder mentions, which the text holds just by name.
 */
import { Fragment, type ReactNode } from "react";
import {
  commitRefLabel,
  commitRefTitle,
  findInlineSkillMentions,
  type MentionPart,
  splitMentionTokens,
} from "../../chat";
import { lineRangeText } from "../../files";
import { useProjectFile } from "../links/projectFileIndex";
import { CodeRefPill } from "./CodeRefPill";
import { type MentionPathMap, mentionPathKey } from "./fileMentionContext";
import { MentionPill } from "./MentionPill";
import { PathPill } from "./PathPill";
import { findPathsInText } from "./pathsInText";
import styles from "./skillMention.module.css";

/** A text with its mentions and paths drawn as pills. */
const renderTextWithPills = (text: string, paths: MentionPathMap = {}): ReactNode[] =>
  splitMentionTokens(text).flatMap((part, index) =>
    part.type === "text" ? (
      renderPaths(part.value, index)
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts keep their order
      <Fragment key={index}>{renderToken(part, paths)}</Fragment>
    ),
  );

/**
 * Walks the finds from left to right, with `end` marking how far the text is already drawn. `see
 * lib/ now` has a find from 4 to 8 and gives `see `, a pill and ` now`.
 */
function renderPaths(text: string, partIndex: number): ReactNode[] {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const found of findPathsInText(text)) {
    if (found.start > end) pieces.push(text.slice(end, found.start));
    // The pieces of all parts end up in one flat array, so the key needs the part's index too: two
    // parts could each have a path at offset 0.
    pieces.push(
      <TypedPath key={`${partIndex}-${found.start}`} path={found.path} isDirectory={found.isDirectory} />,
    );
    end = found.end;
  }
  if (end < text.length) pieces.push(text.slice(end));
  return pieces;
}

/**
 * A path that the user typed. It stays plain text if the project has no such file, since it may be the end of a name
 * with spaces.
 */
function TypedPath({ path, isDirectory }: { path: string; isDirectory: boolean }) {
  // A hook must run on every render, so a folder passes an empty path instead of skipping the
  // call. Its result isn't used then, and folders become pills without a look at the project.
  const known = useProjectFile(isDirectory ? "" : path);
  if (isDirectory) return <PathPill path={path} isDirectory />;
  // The files found in the project are handed on, so a click opens one of these and the pill
  // doesn't work out paths from the text's place.
  return known.length > 0 ? <PathPill path={path} meant={known} /> : path;
}

function renderToken(token: Exclude<MentionPart, { type: "text" }>, paths: MentionPathMap): ReactNode {
  switch (token.type) {
    case "coderef":
      return <CodeRefPill absPath={token.ref.absPath} lines={lineRangeText(token.ref)} />;
    case "commit":
      return (
        <MentionPill variant="coderef" label={commitRefLabel(token.ref)} title={commitRefTitle(token.ref)} />
      );
    case "terminal":
      return <MentionPill variant="terminal" label={token.label} />;
    case "mcp":
      return (
        <MentionPill
          variant="mcp"
          label={token.name}
          badge={token.serverName}
          title={`${token.serverName}::${token.uri}`}
        />
      );
    default: {
      // With `file:a.ts` mapped to `src/a.ts`, the pill still shows `a.ts` but opens `src/a.ts`.
      // Without an entry the name itself serves as the path.
      const path = paths[mentionPathKey(token.kind, token.displayName)] ?? token.displayName;
      return <PathPill path={path} isDirectory={token.kind === "folder"} />;
    }
  }
}

/** A user's message with its mentions and paths as pills, and with the skills that it calls highlighted. */
export function renderUserBubbleText(
  text: string,
  enabledSkillNames: ReadonlySet<string>,
  paths?: MentionPathMap,
): ReactNode[] {
  const pieces: ReactNode[] = [];
  let end = 0;
  // Draws the text from `end` up to `until`, or to the end of the message if that is left out.
  // Empty stretches add nothing, such as the one before a skill at the very start.
  const addText = (until?: number) => {
    const between = text.slice(end, until);
    if (between) pieces.push(<Fragment key={end}>{renderTextWithPills(between, paths)}</Fragment>);
  };
  // Relies on mentions that come in order and don't overlap. `addText` must run before `end` moves
  // on, or the text in front of the skill would be lost.
  for (const mention of findInlineSkillMentions(text, enabledSkillNames)) {
    addText(mention.start);
    pieces.push(
      <span key={`skill-${mention.start}`} className={styles.skill}>
        {text.slice(mention.start, mention.end)}
      </span>,
    );
    end = mention.end;
  }
  // Draws what follows the last skill, which is the whole message if it calls none.
  addText();
  return pieces;
}
