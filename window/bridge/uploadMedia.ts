import type { PictureProblem, SavedMedia } from "../../contract";
import { isHostConnected } from "./connected";
import { isHostThere } from "./hostProof";
import { CONNECTION_LOST } from "./transport";

/** Streams a file into a chat's folder. On the socket a large one would hold up all other calls. */
export async function uploadMedia(
  project: string,
  chatId: string,
  file: Blob,
  name: string,
  type: string,
): Promise<SavedMedia | PictureProblem> {
  const about = new URLSearchParams({ project, chatId, name, type });
  // A busy host may miss the time that it has for one answer, so it's asked again.
  while (!(await isHostThere())) if (!isHostConnected()) throw new Error(CONNECTION_LOST);
  const answer = await fetch(`media?${about}`, { method: "POST", body: file });
  if (!answer.ok) throw new Error(`The host didn't take ${name}: ${answer.status}`);
  return answer.json();
}
