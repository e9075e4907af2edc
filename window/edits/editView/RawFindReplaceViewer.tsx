/*
 * Draws one edit of a deck as a card with two sides, the original code and its replacement. The
 * deck's numbers set the place and size of the card. A card that isn't expanded shows a numbered
 * tab and takes clicks as a request to come forward; an expanded one ignores them and lets its
 * texts be copied.
 */
import { useTranslation } from "../../i18n";
import { CopyIcon, copyText, FileIcon, type Icon, MinusIcon } from "../../kit";
import { CodeBlockView } from "../codeView/CodeBlockView";
import { diffBlockExtension } from "../codeView/languages";
import { splitLines } from "../codeView/splitLines";
import type { CardPlace } from "./placeCard";
import styles from "./RawPairDeck.module.css";

interface RawFindReplaceViewerProps extends CardPlace {
  /**
   * Counted from 0; the label and the tab show one more.
   */
  index: number;
  /**
   * An empty `find` stands for a new file, and an empty `replace` for lines that are removed.
   */
  findReplace: { find: string; replace: string };
  filename: string;
  onClick(): void;
}

/** One SEARCH/REPLACE pair: the text to find and its replacement. */
export function RawFindReplaceViewer(props: RawFindReplaceViewerProps) {
  const { index, findReplace, filename, isExpanded, isBefore, onClick } = props;
  const { t } = useTranslation();
  const label = t("chat:rawFindReplaceViewer.editLabel", { index: index + 1 });
  const side = { filename, isExpanded, label };
  // Half of the height that is taken away goes above the card, so it stays centred: with 40px
  // less, it begins at 20px and leaves 20px below. The data attributes become undefined instead of
  // false, because React would write "false" and a selector for the mere attribute would still
  // match.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the numbered tab does the same by keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className={styles.card}
      data-expanded={isExpanded || undefined}
      style={{
        left: props.leftMargin,
        top: props.heightShortening / 2,
        width: `calc(100% - ${props.widthShortening}px)`,
        height: `calc(100% - ${props.heightShortening}px)`,
        zIndex: props.zIndex,
      }}
      onClick={isExpanded ? undefined : onClick}
    >
      {!isExpanded && (
        <button type="button" className={styles.tab} data-before={isBefore || undefined} onClick={onClick}>
          {index + 1}
        </button>
      )}
      <Side
        {...side}
        kind="original"
        title={t("chat:rawEdits.originalCode")}
        text={findReplace.find}
        emptyIcon={FileIcon}
        emptyText={t("chat:rawEdits.createNewFile")}
      />
      <Side
        {...side}
        kind="replacement"
        title={t("chat:rawEdits.suggestedReplacement")}
        text={findReplace.replace}
        emptyIcon={MinusIcon}
        emptyText={t("chat:rawEdits.removeLinesOnLeft")}
      />
    </div>
  );
}

interface SideProps {
  kind: "original" | "replacement";
  label: string;
  title: string;
  text: string;
  filename: string;
  isExpanded: boolean;
  emptyIcon: Icon;
  emptyText: string;
}

/**
 * One half of a card. Text of nothing but white space counts as empty and gives way to an icon
 * with a short explanation, while the copy button still copies the text as it is. That button
 * works only on an expanded card, and a failed copy is ignored. The icon is renamed because JSX
 * takes a name in lower case for an HTML element.
 */
function Side({
  kind,
  label,
  title,
  text,
  filename,
  isExpanded,
  emptyIcon: EmptyIcon,
  emptyText,
}: SideProps) {
  const { t } = useTranslation();
  return (
    <div className={styles.side} data-kind={kind}>
      <div className={styles.sideHeader}>
        <span>
          <strong>{label}</strong>
          {title}
        </span>
        <button
          type="button"
          className={styles.copy}
          aria-label={t("common:buttons.copy")}
          disabled={!isExpanded}
          onClick={() => void copyText(text).catch(() => {})}
        >
          <CopyIcon size={12} />
        </button>
      </div>
      <div className={styles.text}>
        {text.trim() ? (
          <CodeBlockView
            extension={diffBlockExtension(filename)}
            numDigits={String(splitLines(text).length).length}
          >
            {text}
          </CodeBlockView>
        ) : (
          <div className={styles.empty}>
            <EmptyIcon size={20} />
            {emptyText}
          </div>
        )}
      </div>
    </div>
  );
}
