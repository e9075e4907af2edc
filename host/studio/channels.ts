/*
 * Answers requests about the studio's projects, their documents and instructions, and moves chats
 * between projects. Small requests go straight to a service. `remove` and `moveChat` touch several
 * services, so they first check that nothing is running, and answer BUSY before they have changed
 * anything. Their errors reach the caller as answers with a code, by way of `failure`.
 */
import { mkdir } from "node:fs/promises";
import type { StudioAnswer, StudioFailure } from "../../contract";
import type { Agent } from "../agent/openAgent";
import { isOver } from "../agent/tasks/tasks";
import type { RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import { ignore } from "../channels/refuse";
import { agentsOf } from "../chats/agentsOf";
import type { OpenChats } from "../chats/openChats";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { FolderPicker } from "../files/folderPicker/folderPicker";
import { createLostTexts } from "../files/keepLostText";
import type { ProjectFolders } from "../files/project/projectFolders";
import type { Routines } from "../routines/openRoutines";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { moveToTrash } from "../system/trash/moveToTrash";
import type { Threads } from "../threads/threads";
import type { OpenTurns } from "../turns/openTurns";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import { copyWorks, OpenElsewhere } from "./chatWorks";
import { documentPrograms } from "./documentPrograms";
import { addDocument, attachDocument, readInstructions, writeInstructions } from "./projectContext";
import type { StudioProjects } from "./studioProjects";
import { studioTasks } from "./threadTasks";

interface Services {
  studio: StudioProjects;
  known: KnownProjects;
  chats: OpenChats;
  turns: OpenTurns;
  agent: Pick<Agent, "tasks" | "madeDocuments">;
  picker: FolderPicker;
  folders: Pick<ProjectFolders, "close">;
  routines: Routines;
  fileChanges: Pick<FileChanges, "replacePaths">;
  threads: Threads;
  windows: Windows;
  tellUser: TellUser;
}

const OK = { ok: true } as const;
const BUSY: StudioFailure = { ok: false, code: "BUSY" };
const failure = ({ message }: Error): StudioFailure => ({ ok: false, code: "IO_ERROR", message });

export function studioChannels({
  studio,
  known,
  chats,
  turns,
  agent,
  picker,
  folders,
  routines,
  fileChanges,
  threads,
  windows,
  tellUser,
}: Services) {
  const keepLostText = createLostTexts(tellUser);
  // A chat can be at work without a running turn, since its tasks may go on afterwards. With no
  // tasks, `every` is true, so only the turn counts.
  const isAtWork = (chatId: string) =>
    turns.running(chatId) !== null || !agent.tasks.list(chatId).every(isOver);

  /** Removes a project. The path comes from the stored record, so that no other folder can go to the trash. */
  async function remove(project: Project): Promise<StudioAnswer> {
    const record = studio.get(project);
    if (!record) throw new Error(`${project.folder} is no project of the studio.`);
    // The records of the chats are read only if no turn is running in the project.
    if (turns.isRunningIn(project) || (await chats.records(project)).some(({ id }) => isAtWork(id)))
      return BUSY;
    const { path } = record;
    // An external project is only forgotten, and its folder isn't moved to the trash.
    if (record.external) await studio.forget(project);
    else {
      // Both are closed before the folder is moved, so the order matters.
      await Promise.all([chats.closeProject(project), folders.close(path)]);
      // The record stays, in case the folder is brought back from the trash.
      await moveToTrash(path);
    }
    // Routines that aim at this folder are switched off for external projects too. If the move to
    // the trash fails, this isn't reached and they stay on.
    for (const { routine } of routines.all())
      if (routine.target_project === path) await routines.setEnabled(routine.id, false);
    return OK;
  }

  // Moves a chat together with the chats of its agents. The files are copied first, then the chat
  // moves, and only then are the old files deleted. So until the chat has moved, a failure leaves
  // the originals in place.
  async function moveChat(chatId: string, from: Project, to: Project): Promise<StudioAnswer> {
    const [source, target] = [studio.find(from), studio.find(to)];
    if (!source || !target || source === target)
      throw new Error("A chat moves between two projects of the studio.");
    const records = await chats.records(from);
    const family = new Set([chatId]);
    // A Set also visits what is added during the loop, so agents of agents are found. If chat a
    // started b, and b started c, the family grows from a to a, b and c. An id that is already in
    // it isn't visited twice.
    for (const id of family) for (const agent of agentsOf(id, records)) family.add(agent.id);
    if ([...family].some(isAtWork)) return BUSY;
    const chatIds = [...family];
    // For the loose project, the last argument is true, and files directly in its folder are
    // considered too.
    const works = await copyWorks({ chats, ...agent }, { from, to, chatIds }, source === studio.loose);
    try {
      await chats.move(chatIds, from, to, works.rename);
    } catch (error) {
      // The chat is still in its old project, so the copies go and the error is passed on.
      await works.undo();
      throw error;
    }
    await fileChanges.replacePaths(chatIds, works.rename);
    // `finish` returns only the files it has deleted from the old project. One that another chat
    // there still uses stays, and the windows aren't told that it was renamed.
    windows.broadcast("fcs:renamed", await works.finish());
    // Only the moved chat itself is taken off the pinned ones, not its agents.
    await studio.patch(from, { pinnedChats: source.pinnedChats?.filter((id) => id !== chatId) });
    studio.touch(to);
    return OK;
  }

  // When a document is open in another program, the answer to a move is BUSY with the document's
  // name as its message, so it differs from a chat at work, which gives BUSY without a message.
  const requests = {
    "studio:get-root": () => studio.root,
    "studio:loose-root": async () => {
      // The folder may not exist before it is first asked for. If it does, `recursive` keeps this
      // from failing.
      await mkdir(studio.loose.path, { recursive: true });
      return studio.loose.path;
    },
    "studio:loose-project": () => studio.loose,
    "studio:create-project": (_caller, name, description) => studio.create(name, description).catch(failure),
    "studio:pick-folder": (caller) => picker.pick(caller),
    "studio:adopt-folder": (_caller, folder, name, description) =>
      studio.adopt(folder, name ?? "", description ?? "").catch(failure),
    "studio:move-chat": (_caller, chatId, from, to) =>
      moveChat(chatId, known.at(from), known.at(to)).catch((error) =>
        error instanceof OpenElsewhere ? { ...BUSY, message: error.document } : failure(error),
      ),
    ...inProject(known, {
      "studio:update-project-meta": async (_caller, project, patch) => ({
        ok: await studio.patch(project, patch),
      }),
      "studio:remove-project": (_caller, project) => remove(project).catch(failure),
      "studio:list-context": async (_caller, project) => {
        const [listing, programs] = await Promise.all([
          threads.run(studioTasks.listContext, project.folder, chats.projectFolder(project)),
          documentPrograms(),
        ]);
        return { ...listing, programs };
      },
      "studio:attach-context": async (caller, project) => {
        let answer: StudioAnswer = OK;
        // Files are attached one after another, and a failure doesn't stop the rest. If the second
        // of three fails, the first and third are attached, and the answer is the second's
        // failure. After several failures, the last one is returned. If no file is picked, the
        // answer is OK.
        for (const file of await picker.pickFiles(caller, { several: true }))
          await attachDocument(project.folder, file).catch((error) => {
            answer = failure(error);
          });
        return answer;
      },
      "studio:add-document": (_caller, project, name, content) =>
        addDocument(project.folder, name, content).then(() => OK, failure),
      "studio:read-instructions": (_caller, project) => readInstructions(project.folder, chats.seal(project)),
      "studio:write-instructions": (_caller, project, text, before) =>
        writeInstructions(project.folder, text, chats.seal(project), keepLostText, before).then(
          () => OK,
          failure,
        ),
    }),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: ignore([]) };
}
