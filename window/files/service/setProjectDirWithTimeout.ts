import { setProjectDir } from "./fileSystemService";
import { ProjectOpenError } from "./projectOpenError";

const TIMEOUT_MS = 90_000;

/** Limits the wait, because a folder on a slow network can take very long to open. The host continues after that. */
export async function setProjectDirWithTimeout(path: string): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_resolve, reject) => {
    const detail = `set-project-dir did not answer within ${TIMEOUT_MS}ms for "${path}"`;
    timer = setTimeout(() => reject(new ProjectOpenError("PROJECT_OPEN_TIMEOUT", detail)), TIMEOUT_MS);
  });
  try {
    await Promise.race([setProjectDir(path), timeout]);
  } finally {
    clearTimeout(timer);
  }
}
