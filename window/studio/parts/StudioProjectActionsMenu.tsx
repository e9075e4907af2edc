/*
 * Offers the actions for one project, in a sidebar row or on a card. Starting a chat or routine
 * and archiving call the store's functions directly, while edit and delete only set the dialog
 * state, which mounts the matching dialog beside the menu. That single state means the two dialogs
 * can't be open together.
 */
import { useState } from "react";
import type { StudioProject } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ArchiveIcon, ChatIcon, ClockIcon, LayersIcon, PencilIcon, TrashIcon } from "../../kit";
import { DeleteProjectDialog } from "../dialogs/DeleteProjectDialog";
import { NewProjectDialog } from "../dialogs/NewProjectDialog";
import { newChatIn, newRoutineIn } from "../store/projectActions";
import { archiveProject } from "../store/projectChanges";
import { MoreMenu } from "./MoreMenu";

export function StudioProjectActionsMenu({
  project,
  surface,
}: {
  project: StudioProject;
  /**
   * Becomes part of the test id and decides whether delete is offered, which only a row does.
   */
  surface: "row" | "card";
}) {
  const { t } = useTranslation();
  const [dialog, setDialog] = useState<"edit" | "delete">();
  const close = () => setDialog(undefined);
  return (
    <>
      <MoreMenu
        testId={`studio-project-more-${surface}`}
        items={[
          ...(["chat", "coworker"] as const).map((studioMode) => ({
            id: studioMode,
            label: t(`chat:input.studioMode.${studioMode}.label`),
            icon: studioMode === "chat" ? <ChatIcon /> : <LayersIcon />,
            // Each entry passes its own mode, so the new chat is requested with "chat" or
            // "coworker" according to the entry picked.
            onSelect: () => newChatIn(project.path, { studioMode }),
          })),
          {
            id: "newRoutine",
            label: t("common:studio.actions.newRoutine"),
            icon: <ClockIcon />,
            onSelect: () => newRoutineIn(project.path),
          },
          {
            id: "edit",
            label: t("common:studio.actions.edit"),
            icon: <PencilIcon />,
            separatorBefore: true,
            onSelect: () => setDialog("edit"),
          },
          {
            id: "archive",
            label: t("common:studio.archive.archive"),
            icon: <ArchiveIcon />,
            // Runs without a dialog, unlike delete. The projects page has an unarchive button for
            // each archived project.
            onSelect: () => void archiveProject(project),
          },
          surface === "row" && {
            id: "delete",
            label: t("common:studio.delete.action"),
            icon: <TrashIcon />,
            tone: "danger",
            onSelect: () => setDialog("delete"),
          },
        ]}
      />
      {dialog === "edit" && <NewProjectDialog editing={project} onClose={close} />}
      {dialog === "delete" && <DeleteProjectDialog project={project} onClose={close} />}
    </>
  );
}
