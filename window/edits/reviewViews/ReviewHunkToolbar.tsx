import { useTranslation } from "../../i18n";
import { Tooltip } from "../../kit";
import type { AcceptedMap } from "../diffParts/diffParts";
import styles from "./ReviewHunkToolbar.module.css";

interface ReviewHunkToolbarProps {
  hunkIndex: number;
  acceptedMapping: AcceptedMap;
  onSetDecision(hunkIndex: number, accepted: boolean): void;
  isHovered: boolean;
  startLine: number;
  filePath: string;
  onOpenFile?(filePath: string, lineNumber: number): void;
}

/** Decides on one change of a review. */
export function ReviewHunkToolbar(props: ReviewHunkToolbarProps) {
  const { hunkIndex, acceptedMapping, onSetDecision, isHovered, startLine, filePath, onOpenFile } = props;
  const { t } = useTranslation();
  const isDecided = hunkIndex in acceptedMapping;
  const actions = [
    {
      name: "open-file",
      text: t("fileBrowser:actions.open"),
      label: t("chat:review.openFileAtLocation"),
      isDisabled: !onOpenFile,
      act: () => onOpenFile?.(filePath, startLine),
    },
    {
      name: "revert",
      text: t("chat:review.revert"),
      label: t("chat:review.revertChange"),
      isDisabled: isDecided,
      act: () => onSetDecision(hunkIndex, false),
    },
    {
      name: "accept",
      text: t("chat:permissions.microphone.allow"),
      label: t("chat:review.acceptChange"),
      isDisabled: isDecided,
      act: () => onSetDecision(hunkIndex, true),
    },
  ];
  return (
    <div
      className={styles.toolbar}
      data-testid="review-diff-hunk-toolbar"
      data-change={hunkIndex}
      data-hovered={isHovered || undefined}
    >
      {actions.map(({ name, text, label, isDisabled, act }) => (
        <Tooltip key={name} content={label} direction="top">
          <button
            type="button"
            className={styles.button}
            data-action={name}
            data-testid={`review-diff-${name}-${hunkIndex}`}
            aria-description={label}
            disabled={isDisabled}
            onClick={act}
          >
            {text}
          </button>
        </Tooltip>
      ))}
    </div>
  );
}
