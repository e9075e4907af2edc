/*
 * Draws the buttons for one change in a diff: open the file, revert the change or accept it. The
 * buttons are built from a list, and the two decisions go through the same callback with the
 * change's index, so the parent does the work and keeps the state.
 */
import { useTranslation } from "../../i18n";
import { Tooltip } from "../../kit";
import styles from "./ReviewHunkToolbar.module.css";

interface ReviewHunkToolbarProps {
  hunkIndex: number;
  onSetDecision(hunkIndex: number, accepted: boolean): void;
  isHovered: boolean;
  onOpenFile(): void;
}

export function ReviewHunkToolbar(props: ReviewHunkToolbarProps) {
  const { hunkIndex, onSetDecision, isHovered, onOpenFile } = props;
  const { t } = useTranslation();
  // The order here is the order on screen. `name` also becomes the key, `data-action` and part of
  // the test id, such as `review-diff-revert-0`, so renaming one breaks whatever looks for it.
  const actions = [
    {
      name: "open-file",
      text: t("fileBrowser:actions.open"),
      label: t("chat:review.openFileAtLocation"),
      act: onOpenFile,
    },
    {
      name: "revert",
      text: t("chat:review.revert"),
      label: t("chat:review.revertChange"),
      // `false` stands for a revert and `true` for an acceptance.
      act: () => onSetDecision(hunkIndex, false),
    },
    {
      name: "accept",
      text: t("chat:permissions.microphone.allow"),
      label: t("chat:review.acceptChange"),
      act: () => onSetDecision(hunkIndex, true),
    },
  ];
  return (
    <div
      className={styles.toolbar}
      data-single-click
      data-testid="review-diff-hunk-toolbar"
      data-change={hunkIndex}
      data-hovered={isHovered || undefined}
    >
      {actions.map(({ name, text, label, act }) => (
        <Tooltip key={name} content={label} direction="top">
          <button
            type="button"
            className={styles.button}
            data-action={name}
            data-testid={`review-diff-${name}-${hunkIndex}`}
            aria-description={label}
            onClick={act}
          >
            {text}
          </button>
        </Tooltip>
      ))}
    </div>
  );
}
