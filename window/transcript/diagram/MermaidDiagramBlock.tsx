/*
 * Shows a diagram as a drawing or as source text, and offers a repair by a model when drawing
 * fails. The code becomes `given`, a finished repair may replace that as `text`, and `text` with
 * the theme selects both the drawing and the remembered view. An error overrides the chosen view
 * and brings up the banner and the repair button. A repaired text goes back through the same path,
 * so it is drawn like any other, and is also reported to the parent.
 */
import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import { useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, CodeIcon, IconButton, ImageIcon, SparkleIcon, Spinner, WarningIcon } from "../../kit";
import styles from "./DiagramBlock.module.css";
import { CopyCodeButton, CopyImageButton, DownloadButton } from "./DiagramButtons";
import { DiagramImage } from "./DiagramImage";
import { DiagramViewer } from "./DiagramViewer";
import { type DiagramView, keepView, recallView } from "./diagramRecords";
import { quoteDiagramLabels } from "./quoteDiagramLabels";
import { MAX_REPAIRS } from "./repairDiagram";
import { type DiagramRepair, useDiagramRepair } from "./useDiagramRepair";
import { useDrawing, useIsNear } from "./useDrawing";

interface MermaidDiagramBlockProps {
  code: string;
  /** replaces the diagram's text with the one that a model has repaired */
  onReplace?(newText: string): void;
}

/** A diagram with its source text. It's drawn when it comes near the visible part of the window. */
export function MermaidDiagramBlock({ code, onReplace }: MermaidDiagramBlockProps) {
  const { t } = useTranslation();
  const theme = useGlobalStore((state) => (state.theme === "light" ? "light" : "dark"));
  // This text, not `code`, is what gets drawn and remembered, and what a repair is matched
  // against.
  const given = useMemo(() => quoteDiagramLabels(code), [code]);
  /** the repaired text, which is shown until the reply itself contains it */
  const [repaired, setRepaired] = useState<{ given: string; text: string }>();
  // A repair counts only for the text it was made from. Once `code` changes, `given` no longer
  // matches and the new text is shown, without an effect to clear the old repair.
  const text = repaired?.given === given ? repaired.text : given;

  const block = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(block);
  // Looked up only when the block mounts; later changes of text or theme keep the view that is
  // set.
  const [chosenView, setView] = useState(() => recallView(text, theme));
  // Asks for a drawing only while the block is near and the diagram is wanted. This uses
  // `chosenView`, because `view` itself depends on the error found here.
  const drawing = useDrawing(text, theme, isNear && chosenView === "diagram");
  const { svg, error } = drawing ?? {};
  // An error forces the code without changing `chosenView`, so the diagram comes back by itself
  // when a later text has no error.
  const view = error === undefined ? chosenView : "code";
  const [isOpened, setOpened] = useState(false);

  // Only a click on a view button is remembered. The switches caused by an error or a repair
  // aren't stored.
  const choose = (next: DiagramView) => {
    setView(next);
    keepView(text, theme, next);
  };
  // Keeps the repair together with the text it belongs to, so it shows at once, before the parent
  // has replaced anything. Setting the view matters if the user had chosen the code, which would
  // otherwise hide the new drawing.
  const repair = useDiagramRepair(theme, (newText) => {
    setRepaired({ given, text: newText });
    setView("diagram");
    onReplace?.(newText);
  });
  const startRepair = () => repair.start({ text, error: error ?? "" });

  return (
    <div ref={block} className="code-block">
      <div className="code-header">
        <span>{t("chat:mermaid.title")}</span>
        <span className={styles.buttons}>
          {error !== undefined && <RepairButton repair={repair} onClick={startRepair} />}
          <IconButton
            icon={CodeIcon}
            iconSize={14}
            label={t("chat:mermaid.actions.showCode")}
            aria-pressed={view === "code"}
            onClick={() => choose("code")}
          />
          <IconButton
            icon={ImageIcon}
            iconSize={14}
            label={t("chat:mermaid.actions.showDiagram")}
            aria-pressed={view === "diagram"}
            disabled={error !== undefined}
            onClick={() => choose("diagram")}
          />
          {view === "diagram" && svg ? <CopyImageButton svg={svg} /> : <CopyCodeButton code={text} />}
          <DownloadButton svg={view === "diagram" ? svg : undefined} />
        </span>
      </div>
      {error !== undefined && <ErrorBanner error={error} repair={repair} onRepair={startRepair} />}
      {view === "code" ? (
        <pre className={styles.code}>{text}</pre>
      ) : (
        <div className={styles.diagram} data-source={text}>
          {svg ? (
            <DiagramImage
              svg={svg}
              role="button"
              tabIndex={0}
              aria-label={t("chat:mermaid.title")}
              title={t("chat:mermaid.clickToFullscreen")}
              onOpen={() => setOpened(true)}
              onKeyDown={(event: KeyboardEvent) => {
                // Keys pressed on a link inside the drawing bubble up to here and must open that
                // link, not the viewer. For the drawing itself, Enter and Space act as on a
                // button, and the default is prevented so that Space doesn't scroll.
                if (event.target !== event.currentTarget || !/^(?:Enter| )$/.test(event.key)) return;
                event.preventDefault();
                setOpened(true);
              }}
            />
          ) : isNear ? (
            <span className={styles.waiting}>
              <Spinner size={14} />
              {t("chat:mermaid.renderingDiagram")}
            </span>
          ) : (
            <span className={styles.waiting}>{t("chat:mermaid.scrollToView")}</span>
          )}
        </div>
      )}
      {isOpened && svg && <DiagramViewer svg={svg} onClose={() => setOpened(false)} />}
    </div>
  );
}

/**
 * Used only where `attempt` isn't 0, so the count shown to the user starts at 1.
 */
const progressOf = ({ attempt }: DiagramRepair) => ({ retryCount: attempt, maxRetries: MAX_REPAIRS });

function RepairButton({ repair, onClick }: { repair: DiagramRepair; onClick(): void }) {
  const { t } = useTranslation();
  // The progress takes the place of the button, so no second repair can be started from here
  // meanwhile.
  if (repair.isRunning)
    return (
      <span className={styles.progress} role="status">
        <Spinner size={12} />
        {repair.attempt
          ? t("chat:mermaidCodeBlock.fixingWithAttempt", progressOf(repair))
          : t("chat:mermaidCodeBlock.fixing")}
      </span>
    );
  // Without a model the button stays visible but disabled, and its label gives the reason.
  return (
    <IconButton
      icon={SparkleIcon}
      iconSize={14}
      disabled={!repair.hasModel}
      label={
        repair.hasModel
          ? t("chat:mermaidCodeBlock.fixWithAi", { maxRetries: MAX_REPAIRS })
          : t("chat:mermaid.actions.noModelForFix")
      }
      onClick={onClick}
    />
  );
}

interface ErrorBannerProps {
  error: string;
  repair: DiagramRepair;
  onRepair(): void;
}

/**
 * Stands above the source text, since the error that shows it also forces the code view. The
 * button's text turns into the progress once an attempt is counted.
 */
function ErrorBanner({ error, repair, onRepair }: ErrorBannerProps) {
  const { t } = useTranslation();
  return (
    <div className={styles.error}>
      <WarningIcon size={14} />
      <span className={styles.errorText}>{t("chat:mermaidCodeBlock.renderingFailed", { error })}</span>
      <Button
        small
        title={t("chat:mermaidCodeBlock.fixThisError", { maxRetries: MAX_REPAIRS })}
        onClick={onRepair}
      >
        {repair.attempt
          ? t("chat:mermaidCodeBlock.fixingProgress", progressOf(repair))
          : t("chat:mermaid.actions.fixWithAi")}
      </Button>
      {repair.hint && <span className={styles.hint}>{repair.hint}</span>}
    </div>
  );
}
