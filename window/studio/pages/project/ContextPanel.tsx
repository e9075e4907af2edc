import { useCallback, useEffect, useState } from "react";
import type { ShelfEntry, StudioContextListing } from "../../../../contract";
import { type RaisedEvent, raise } from "../../../bridge";
import { isBinaryOrMediaFile, isInlineMediaFile } from "../../../files";
import { useTranslation } from "../../../i18n";
import { DocumentIcon, ErrorText, FileTypeIcon, SheetIcon, SlidesIcon } from "../../../kit";
import { openPathFromPill } from "../../../transcript";
import { formatStudioWhen } from "../../parts/formatStudioWhen";
import { MoreMenu } from "../../parts/MoreMenu";
import { ioError } from "../../store/projectChanges";
import { useStudioProjectsStore } from "../../store/studioProjectsStore";
import page from "../pages.module.css";
import { Panel, ShowMore } from "./panelParts";
import styles from "./project.module.css";

const GROUPS = ["documents", "fromChats", "madeHere"] as const;
const GROUP_STEP = 5;
const EMPTY: StudioContextListing = { documents: [], fromChats: [], madeHere: [] };

export function ContextPanel({ path }: { path: string }) {
  const { t } = useTranslation();
  const [listing, setListing] = useState<StudioContextListing>();
  const [failure, setFailure] = useState<string>();
  const [limits, setLimits] = useState({
    documents: GROUP_STEP,
    fromChats: GROUP_STEP,
    madeHere: GROUP_STEP,
  });
  const list = useCallback(
    () => window.hostAPI.studioListContext(path).then(setListing, () => setListing(EMPTY)),
    [path],
  );
  useEffect(() => void list(), [list]);

  async function attach() {
    const { ok } = await window.hostAPI.studioAttachContext(path).catch(ioError);
    setFailure(ok ? undefined : t("common:studio.project.context.attachFailed"));
    await list();
  }
  async function open(name: string, opening: Promise<{ ok: boolean }>) {
    const { ok } = await opening.catch(ioError);
    setFailure(ok ? undefined : t("common:studio.project.context.openFailed", { name }));
  }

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
      {filled.map((group) => {
        const entries = listing?.[group] ?? [];
        const total = listing?.totals?.[group] ?? 0;
        const limit = limits[group];
        return (
          <div key={group} className={styles.group}>
            <h3 className={page.note}>{t(`common:studio.project.context.${group}`)}</h3>
            {entries.slice(0, limit).map((entry) => (
              <EntryRow
                key={entry.path}
                entry={entry}
                project={path}
                onOpen={(opening) => void open(entry.name, opening)}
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
          </div>
        );
      })}
      {failure && <ErrorText>{failure}</ErrorText>}
    </Panel>
  );
}

function showInTab(...event: RaisedEvent): void {
  useStudioProjectsStore.getState().hidePage();
  raise(...event);
}

const IN_TABS = {
  handleFileOpened: (filePath: string) => showInTab("vantre-show-monaco-editor", { filePath }),
  handleOpenBrowserTab: (url: string, title: string) => showInTab("vantre-open-browser-tab", { url, title }),
};

const DOCUMENT_KINDS = [
  [/\.(?:pptx?|key)$/i, SlidesIcon],
  [/\.(?:xlsx?|[ct]sv)$/i, SheetIcon],
  [/\.(?:pdf|docx?|rtf|odt)$/i, DocumentIcon],
] as const;

interface EntryRowProps {
  entry: ShelfEntry;
  project: string;
  onOpen(opening: Promise<{ ok: boolean }>): void;
}

function EntryRow({ entry: { name, path, updatedAt }, project, onOpen }: EntryRowProps) {
  const { t } = useTranslation();
  const { platform, openPath, revealItemInFolder } = window.hostAPI;
  const KindIcon = DOCUMENT_KINDS.find(([pattern]) => pattern.test(name))?.[1];
  const reveal =
    platform === "win32" ? "showInExplorer" : platform === "darwin" ? "revealInFinder" : "showInFileManager";
  return (
    <div className={page.row}>
      {KindIcon ? <KindIcon size={14} /> : <FileTypeIcon name={name} />}
      <button
        type="button"
        className={`${page.link} ${page.grow}`}
        title={path}
        onClick={() => onOpen(openPathFromPill(path, false, project, IN_TABS))}
      >
        {name}
      </button>
      <span className={page.note}>{formatStudioWhen(updatedAt)}</span>
      <MoreMenu
        items={[
          (!isBinaryOrMediaFile(path) ||
            (isInlineMediaFile(path) && !/\.pdf$/i.test(path)) ||
            /\.csv$/i.test(path)) && {
            id: "vantre",
            label: t("common:studio.project.context.openInVantre"),
            onSelect: () => IN_TABS.handleFileOpened(path),
          },
          {
            id: "os",
            label: t("fileBrowser:contextMenu.openWithDefaultApp"),
            onSelect: () => onOpen(openPath(path)),
          },
          {
            id: "reveal",
            label: t(`fileBrowser:contextMenu.${reveal}`),
            onSelect: () => onOpen(revealItemInFolder(path)),
          },
        ]}
      />
    </div>
  );
}
