import type { PictureProblem, SavedMedia } from "../../contract";
import { isHostConnected } from "./connected";
import { isHostThere } from "./hostProof";
import { CONNECTION_LOST } from "./transport";

/** Uploads a file into a chat's folder. On the WebSocket, a large file would delay all other calls. */
export async function uploadMedia(
  project: string,
  chatId: string,
  file: Blob,
  name: string,
  type: string,
): Promise<SavedMedia | PictureProblem> {
  const about = new URLSearchParams({ project, chatId, name, type });
  // A busy host may not respond in time, so this asks again.
  while (!(await isHostThere())) if (!isHostConnected()) throw new Error(CONNECTION_LOST);
  const answer = await fetch(`media?${about}`, { method: "POST", body: file });
  if (!answer.ok) throw new Error(`The host didn't take ${name}: ${answer.status}`);
  return answer.json();
}
