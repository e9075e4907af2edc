/*
 * Shows the patch of the current selection under a header with the display settings. The
 * selection, patch and error are read from the source control store, while layout and wrapping
 * come from the saved diff config. `Patch` settles the error and loading states, `Files` parses
 * the text, and each `FileSection` draws one file. A whole commit is treated differently from a
 * single file: it gets a commit title, file headings and sections that are drawn only near the
 * view.
 */
import { useDeferredValue, useMemo, useRef } from "react";
import { type DiffConfig, saveDiffConfig, useDiffConfig } from "../../../core";
import { DiffHighlighterProvider, DiffView } from "../../../edits";
import { useTranslation } from "../../../i18n";
import { IconButton, Segmented, useIsNearView, WrapIcon } from "../../../kit";
import { EndOfText, Muted, ReadError } from "../pieces";
import { useSourceControlStore } from "../store";
import { CommitBody, CommitTitle } from "./CommitHeading";
import { type FileDiff, readFileDiffs } from "./readFileDiffs";
import styles from "./SourceControlTab.module.css";

/**
 * Used only to estimate the height of sections that aren't drawn yet.
 */
const LINE_PX = 18;
/**
 * Sections are drawn this far ahead of the view, so that scrolling seldom meets an empty one.
 */
const NEAR_PX = 1500;
/**
 * The limit applies to each hunk, not to the file: two hunks of 1000 lines show 1200 lines at
 * first.
 */
const LINES_AT_FIRST = 600;

/** Shows the diff of the file or commit selected in the source control panel. */
export function SourceControlTab() {
  const { t } = useTranslation();
  const selection = useSourceControlStore((state) => state.selection);
  // A commit selection without a path means the whole commit. With a path it is shown like a
  // single file.
  const wholeSha = selection?.kind === "commit" && !selection.path ? selection.sha : undefined;
  // Undefined for single files, and for a commit that isn't in the loaded list. `CommitTitle` then
  // falls back to the hash.
  const commit = useSourceControlStore(({ commits }) => commits?.find(({ sha }) => sha === wholeSha));
  const config = useDiffConfig();
  if (!config) return null;
  // The body's key changes with the selected commit or path, which mounts the diff anew. So a new
  // selection starts again with the short first version and keeps no state of the previous one.
  return (
    <div className={styles.tab} data-testid="source-control-tab">
      <header className={styles.header}>
        <div className={styles.line}>
          {wholeSha ? (
            <CommitTitle sha={wholeSha} commit={commit} />
          ) : (
            <EndOfText text={selection?.path ?? ""} className={styles.path} />
          )}
          <IconButton
            icon={WrapIcon}
            label={t("chat:review.wrapLongLines")}
            tooltip={{ direction: "left" }}
            aria-pressed={config.enableWrap}
            onClick={() => void saveDiffConfig({ enableWrap: !config.enableWrap })}
          />
          <Segmented
            label={t("common:sourceControl.layout")}
            value={config.diffType}
            options={(["unified", "split"] as const).map((id) => ({
              id,
              label: t(`common:sourceControl.${id}`),
            }))}
            onChange={(diffType) => void saveDiffConfig({ diffType })}
          />
        </div>
        {commit?.body.trim() && <CommitBody key={commit.sha} body={commit.body.trim()} />}
      </header>
      <DiffHighlighterProvider>
        <div key={wholeSha ?? selection?.path} className={styles.body}>
          {selection ? (
            <Patch config={config} isWholeCommit={Boolean(wholeSha)} />
          ) : (
            <Muted>{t("common:sourceControl.selectFile")}</Muted>
          )}
        </div>
      </DiffHighlighterProvider>
    </div>
  );
}

interface PatchProps {
  config: DiffConfig;
  isWholeCommit: boolean;
}

function Patch(props: PatchProps) {
  const { t } = useTranslation();
  const patch = useSourceControlStore((state) => state.patch);
  const error = useSourceControlStore((state) => state.patchError);
  // The error is tested first, as the patch may be null as well after a failed load and would then
  // look as if it were still loading.
  if (error) return <ReadError error={error} />;
  if (patch === null) return <Muted>{t("common:sourceControl.loading")}</Muted>;
  return <Files patch={patch} {...props} />;
}

function Files({ patch, ...props }: PatchProps & { patch: string }) {
  const { t } = useTranslation();
  // Shows the beginning of a long file first, and the rest when it's ready.
  const mostLines = useDeferredValue(Number.POSITIVE_INFINITY, LINES_AT_FIRST);
  // Parsing runs twice for a new patch, first with the line limit and then without. The memo keeps
  // a change of layout or wrapping from parsing it again.
  const files = useMemo(() => readFileDiffs(patch, mostLines), [patch, mostLines]);
  // Also reached if the patch can't be parsed, since `readFileDiffs` returns an empty list then.
  if (files.length === 0) return <Muted>{t("common:sourceControl.noTextualChange")}</Muted>;
  // biome-ignore lint/suspicious/noArrayIndexKey: git lists a file twice if it was replaced by a link
  return files.map((file, place) => <FileSection key={`${place}:${file.path}`} file={file} {...props} />);
}

/** Rendered only when it comes near the view, because a commit can contain thousands of files. */
function FileSection({ file, config, isWholeCommit }: PatchProps & { file: FileDiff }) {
  const { t } = useTranslation();
  const { path, origPath, hunks, lineCount } = file;
  const section = useRef<HTMLElement>(null);
  // The hook stands first on purpose: after `||` it would be skipped for single files, and React
  // needs the same hooks in each render.
  const isDrawn = useIsNearView(section, NEAR_PX) || !isWholeCommit;
  // The placeholder keeps the scrollbar roughly right. One hunk of 10 lines has a `lineCount` of
  // 11, which gives (11 + 2) * 18 = 234 px.
  if (!isDrawn) return <section ref={section} style={{ height: (lineCount + 2) * LINE_PX }} />;
  return (
    <section ref={section}>
      {isWholeCommit && (
        <h3 className={styles.file}>
          <EndOfText text={origPath ? `${origPath} → ${path}` : path} />
        </h3>
      )}
      {hunks.length > 0 ? (
        <DiffView name={path} hunks={hunks} diffStyle={config.diffType} wordWrap={config.enableWrap} />
      ) : (
        <Muted>{t("common:sourceControl.noTextualChange")}</Muted>
      )}
    </section>
  );
}
