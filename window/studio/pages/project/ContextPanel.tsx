/*
 * Shows a project's documents in up to three groups and lets the user attach, open and reveal
 * them. The host lists them when the panel mounts, when chatsState changes and after each attempt
 * to attach or drop files, and withFolders merges the subfolders into the first group before the
 * listing is stored. Rows hand their actions up to the panel, which holds the one failure message,
 * so the result of a later action replaces or clears that of an earlier one.
 */
import { useCallback, useEffect, useState } from "react";
import type { ShelfEntry, StudioAnswer, StudioContextListing } from "../../../../contract";
import { raise } from "../../../bridge";
import { isBinaryOrMediaFile, isInlineMediaFile, openClickedFile, revealText } from "../../../files";
import { useTranslation } from "../../../i18n";
import { DocumentIcon, ErrorText, FileTypeIcon, SheetIcon, SlidesIcon, useWindowEvent } from "../../../kit";
import { formatStudioWhen } from "../../parts/formatStudioWhen";
import { MoreMenu } from "../../parts/MoreMenu";
import { ioError } from "../../store/projectChanges";
import { useStudioProjectsStore } from "../../store/studioProjectsStore";
import page from "../pages.module.css";
import { Panel, ShowMore } from "./panelParts";
import styles from "./project.module.css";

/**
 * The order of the groups on the page. The names are also the keys of the listing and of the
 * limits, and the last part of each heading's translation key.
 */
const GROUPS = ["documents", "fromChats", "madeHere"] as const;
/**
 * How many rows a group shows at first, and again after "show less".
 */
const GROUP_STEP = 5;
/**
 * Stands in for a listing that failed, so that the panel stops saying that it's loading.
 */
const EMPTY: StudioContextListing = { documents: [], fromChats: [], madeHere: [] };

/** Puts the documents in subfolders after those directly in the project's folder. */
function withFolders(listing: StudioContextListing): StudioContextListing {
  // Both inFolders and totals may be absent from an answer.
  const { documents, inFolders = [], totals } = listing;
  // The totals are added up like the rows, or the cut-off note would compare unlike things. With
  // totals of 2 and 300 and rows of 2 and 200, the merged group has 202 entries of 302.
  return {
    ...listing,
    documents: [...documents, ...inFolders],
    totals: totals && { ...totals, documents: totals.documents + totals.inFolders },
  };
}

interface ContextPanelProps {
  path: string;
  /** changes whenever the project's chats change */
  chatsState: string;
}

export function ContextPanel({ path, chatsState }: ContextPanelProps) {
  const { t } = useTranslation();
  // Undefined until the first answer, which is how the note tells loading from empty.
  const [listing, setListing] = useState<StudioContextListing>();
  const [failure, setFailure] = useState<string>();
  // Each group is expanded by itself.
  const [limits, setLimits] = useState({
    documents: GROUP_STEP,
    fromChats: GROUP_STEP,
    madeHere: GROUP_STEP,
  });
  // Keeps its identity while the path is the same, so that the effect below runs again only for
  // another path or chatsState.
  const list = useCallback(
    () =>
      window.hostAPI.studioListContext(path).then(
        (answer) => setListing(withFolders(answer)),
        () => setListing(EMPTY),
      ),
    [path],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chat can have made documents
  useEffect(() => void list(), [list, chatsState]);

  // Waits for attachments that have already been started, then shows one result for all of them
  // and lists the documents again.
  async function tellAttached(answers: Promise<StudioAnswer>[]) {
    // Each rejection is caught by itself. Otherwise Promise.all would reject at the first one, and
    // the message and the new listing would be skipped while other files were still being added.
    const areAttached = (await Promise.all(answers.map((answer) => answer.catch(ioError)))).every(
      ({ ok }) => ok,
    );
    setFailure(areAttached ? undefined : t("common:studio.project.context.attachFailed"));
    // Lists after a failure too: if one of three dropped files fails, the other two still have to
    // appear.
    await list();
  }
  const attach = () => tellAttached([window.hostAPI.studioAttachContext(path)]);
  useWindowEvent("vantre-files-dropped", ({ files }, event) => {
    event.preventDefault();
    // The bytes are read in here, so a file that can't be read counts as a failed attachment like
    // one that the host refuses.
    const add = async (file: File) =>
      window.hostAPI.studioAddDocument(path, file.name, new Uint8Array(await file.arrayBuffer()));
    void tellAttached(files.map(add));
  });
  // Takes an action that is already running. The name is only for the message if it fails.
  async function runAction(name: string, action: Promise<{ ok: boolean }>) {
    const { ok } = await action.catch(ioError);
    setFailure(ok ? undefined : t("common:studio.project.context.openFailed", { name }));
  }

  // Empty while nothing is listed yet as well as when every group is empty. The group "documents"
  // is rendered even then, so that its hint and its reveal button stay within reach.
  const filled = GROUPS.filter((group) => listing?.[group].length);
  return (
    <Panel
      title={t("common:studio.project.context.label")}
      note={
        filled.length === 0 &&
        t(listing ? "common:studio.project.context.empty" : "common:studio.project.context.loading")
      }
      add={{ label: t("common:studio.project.context.attach"), onClick: attach }}
    >
      {GROUPS.filter((group) => group === "documents" || filled.includes(group)).map((group) => {
        const entries = listing?.[group] ?? [];
        // Without totals this is 0, which is never more than the number of entries, so the cut-off
        // note stays hidden. With totals the note waits until every listed row is shown.
        const total = listing?.totals?.[group] ?? 0;
        const limit = limits[group];
        return (
          <div key={group} className={styles.group}>
            <h3 className={page.note}>{t(`common:studio.project.context.${group}`)}</h3>
            {entries.slice(0, limit).map((entry) => (
              <EntryRow
                key={entry.path}
                entry={entry}
                onOpen={() => {
                  // Clears the message of an earlier action before this one can set its own.
                  setFailure(undefined);
                  void openClickedFile(entry.path, { uncoverTabs: leaveForDocument, tell: setFailure });
                }}
                onAction={(action) => void runAction(entry.name, action)}
              />
            ))}
            <ShowMore
              count={entries.length}
              step={GROUP_STEP}
              limit={limit}
              setLimit={(next) => setLimits({ ...limits, [group]: next })}
            />
            {total > entries.length && limit >= entries.length && (
              <p className={page.note}>
                {t("common:studio.project.context.cutOff", { shown: entries.length, total })}
              </p>
            )}
            {group === "documents" && (
              <p className={page.note}>{t("common:studio.project.context.copies")}</p>
            )}
            {/* What was attached lies in a folder for each chat. */}
            {group !== "fromChats" && (
              <button
                type="button"
                className={`${page.link} ${page.note}`}
                onClick={() => {
                  // The group "madeHere" is rendered only when it has entries, so the first one
                  // exists. For "documents" the project's folder itself is revealed, and its path
                  // serves as the name in a failure message.
                  const shown = group === "madeHere" ? entries[0] : { name: path, path };
                  void runAction(shown.name, window.hostAPI.revealItemInFolder(shown.path));
                }}
              >
                {t(revealText)}
              </button>
            )}
          </div>
        );
      })}
      {failure && <ErrorText>{failure}</ErrorText>}
    </Panel>
  );
}

/**
 * Read once, when the module loads, so the panel doesn't subscribe to the store. The functions
 * that use it are defined above and below, but run only after this line.
 */
const { leaveForDocument } = useStudioProjectsStore.getState();

/**
 * Leaves the page by the same function that a click on a row passes as uncoverTabs, and only then
 * raises the event for the editor.
 */
function openInVantre(filePath: string): void {
  leaveForDocument();
  raise("vantre-show-monaco-editor", { filePath });
}

/**
 * The first pattern that matches the end of the name decides, whatever its case: "Marks.xlsx" gets
 * the sheet icon. A name that matches none falls back to FileTypeIcon.
 */
const DOCUMENT_KINDS = [
  [/\.(?:pptx?|key)$/i, SlidesIcon],
  [/\.(?:xlsx?|[ct]sv)$/i, SheetIcon],
  [/\.(?:pdf|docx?|rtf|odt)$/i, DocumentIcon],
] as const;

interface EntryRowProps {
  entry: ShelfEntry;
  onOpen(): void;
  /**
   * Receives the running promise, so that the panel can report its failure under the entry's name.
   */
  onAction(action: Promise<{ ok: boolean }>): void;
}

function EntryRow({ entry: { name, path, updatedAt }, onOpen, onAction }: EntryRowProps) {
  const { t } = useTranslation();
  // These are called without hostAPI in front, so they mustn't depend on "this".
  const { openPath, revealItemInFolder } = window.hostAPI;
  // A name can include subfolders. For "Essays/3.txt" this is 7, so the button reads "3.txt" with
  // "Essays" beside it. For "Marks.xlsx" it's 0, and no folder is shown.
  const nameStart = name.lastIndexOf("/") + 1;
  const KindIcon = DOCUMENT_KINDS.find(([pattern]) => pattern.test(name))?.[1];
  return (
    <div className={page.row}>
      {KindIcon ? <KindIcon size={14} /> : <FileTypeIcon name={name} />}
      <button
        type="button"
        className={`${page.link} ${styles.document}`}
        title={path}
        aria-label={name}
        onClick={onOpen}
      >
        {name.slice(nameStart)}
        {nameStart > 0 && <span className={page.note}>{name.slice(0, nameStart - 1)}</span>}
      </button>
      <span className={page.note}>{formatStudioWhen(updatedAt)}</span>
      <MoreMenu
        items={[
          (!isBinaryOrMediaFile(path) ||
            (isInlineMediaFile(path) && !/\.pdf$/i.test(path)) ||
            /\.csv$/i.test(path)) && {
            id: "vantre",
            label: t("common:studio.project.context.openInVantre"),
            // The item is offered for files that are neither binary nor media, for inline media
            // other than PDF, and for CSV. For others the list holds false in its place.
            onSelect: () => openInVantre(path),
          },
          {
            id: "os",
            label: t("fileBrowser:contextMenu.openWithDefaultApp"),
            onSelect: () => onAction(openPath(path)),
          },
          {
            id: "reveal",
            label: t(revealText),
            onSelect: () => onAction(revealItemInFolder(path)),
          },
        ]}
      />
    </div>
  );
}
