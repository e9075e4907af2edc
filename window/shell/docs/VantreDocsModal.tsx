/*
 * Shows the documentation viewer while the store says it's open. The store holds the page name and
 * the history; useDocsPage turns the name into a loading, failed or ready page by asking the host.
 * A clicked page link changes the name through navigate, which starts the next read and resets
 * scroll and focus.
 */
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import {
  ArrowLeftIcon,
  Badge,
  Button,
  CloseIcon,
  Dialog,
  ErrorText,
  IconButton,
  LockIcon,
  lazyView,
} from "../../kit";
import { useDocsViewerStore } from "./docsViewerStore";
import styles from "./VantreDocsModal.module.css";

/**
 * Loaded when a page is first ready to show, so the Markdown library doesn't burden the start of
 * the window.
 */
const VantreDocsMarkdown = lazyView(async () => (await import("./VantreDocsMarkdown")).VantreDocsMarkdown);

type Page = { status: "loading" | "error" } | { status: "ready"; content: string };

export function VantreDocsModal() {
  const isOpen = useDocsViewerStore((state) => state.isOpen);
  // Mounts OpenDocs only while open, so closing discards the page that was read.
  return isOpen && <OpenDocs />;
}

function OpenDocs() {
  const { t } = useTranslation();
  const { docName, history, navigate, back, close } = useDocsViewerStore();
  const page = useDocsPage(docName);
  const body = useRef<HTMLDivElement>(null);

  // Shows a new page from its top, and focuses it, because the clicked link had the focus and is gone.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page
  useEffect(() => {
    void body.current?.scrollTo({ top: 0 });
    // The body has a tabIndex of -1, so code can focus it without making it a tab stop.
    body.current?.focus();
  }, [docName]);

  return (
    <Dialog onCancel={close} aria-label={t("common:vantreDocs.title")} className={styles.box}>
      <header className={styles.header}>
        <Button variant="quiet" disabled={history.length === 0} onClick={back}>
          <ArrowLeftIcon size={12} /> {t("common:buttons.back")}
        </Button>
        <h2 className={styles.title}>{t("common:vantreDocs.title")}</h2>
        <Badge>
          <LockIcon size={12} /> {t("common:vantreDocs.readOnly")}
        </Badge>
        <IconButton icon={CloseIcon} label={t("common:buttons.close")} onClick={close} />
      </header>
      <div ref={body} tabIndex={-1} className={styles.body}>
        {page.status === "loading" && t("common:status.loading")}
        {page.status === "error" && (
          <ErrorText>{t("common:vantreDocs.loadError", { name: docName })}</ErrorText>
        )}
        {page.status === "ready" && <VantreDocsMarkdown content={page.content} onNavigate={navigate} />}
      </div>
    </Dialog>
  );
}

/**
 * Reads a page by name; a rejected call and an answer that isn't ok both become the error status.
 */
function useDocsPage(name: string): Page {
  const [page, setPage] = useState<Page>({ status: "loading" });
  useEffect(() => {
    // Belongs to one read. If the name changes from a.md to b.md before a.md is answered, the
    // cleanup sets it, and the late answer can't replace b.md.
    let isOver = false;
    setPage({ status: "loading" });
    const show = (next: Page) => !isOver && setPage(next);
    window.hostAPI.vantreDocs.read(name).then(
      (answer) => show(answer.ok ? { status: "ready", content: answer.content } : { status: "error" }),
      () => show({ status: "error" }),
    );
    return () => {
      isOver = true;
    };
  }, [name]);
  return page;
}
