/*
 * Renders the header's controls for line wrapping, the diff layout and folding all files. Wrapping
 * and layout are written to the saved diff config, whereas folding is left to the parent. Nothing
 * is kept here, so a button looks pressed only once the changed value comes back through the
 * props.
 */
import { type DiffConfig, saveDiffConfig } from "../../core";
import { useTranslation } from "../../i18n";
import { FoldIcon, IconButton, Tooltip, UnfoldIcon } from "../../kit";
import styles from "./ReviewHeaderControls.module.css";

/**
 * The two layouts exclude each other, so exactly the one equal to `diffType` is pressed.
 */
function DiffLayoutToggle({ diffType }: Pick<DiffConfig, "diffType">) {
  const { t } = useTranslation();
  const names = { unified: t("chat:review.unified"), split: t("chat:review.split") };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset has its own look
    <div className={styles.choice} role="group" aria-label={t("chat:review.diffLayoutLabel")}>
      {(["unified", "split"] as const).map((style) => (
        <button
          key={style}
          type="button"
          className={styles.toggle}
          aria-pressed={style === diffType}
          onClick={() => void saveDiffConfig({ diffType: style })}
        >
          {names[style]}
        </button>
      ))}
    </div>
  );
}

interface ReviewHeaderControlsProps extends DiffConfig {
  /**
   * Decides what the fold button offers: expanding if all files are collapsed, otherwise
   * collapsing, even if only some are open.
   */
  allCollapsed: boolean;
  onToggleCollapseAll(): void;
}

/**
 * Each button saves just its own setting, so switching the wrapping passes no layout along.
 */
export function ReviewHeaderControls(props: ReviewHeaderControlsProps) {
  const { diffType, enableWrap, allCollapsed } = props;
  const { t } = useTranslation();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset has its own look
    <div className={styles.controls} role="group" aria-label={t("chat:review.headerControlsLabel")}>
      <Tooltip content={t("chat:review.wrapLongLines")} direction="left">
        <button
          type="button"
          className={styles.toggle}
          aria-pressed={enableWrap}
          onClick={() => void saveDiffConfig({ enableWrap: !enableWrap })}
        >
          {t("chat:review.wrap")}
        </button>
      </Tooltip>
      <span className={styles.divider} />
      <DiffLayoutToggle diffType={diffType} />
      <span className={styles.divider} />
      <IconButton
        icon={allCollapsed ? UnfoldIcon : FoldIcon}
        iconSize={14}
        label={t(allCollapsed ? "chat:review.expandAllFiles" : "chat:review.collapseAllFiles")}
        tooltip={{ direction: "left" }}
        onClick={props.onToggleCollapseAll}
      />
    </div>
  );
}
