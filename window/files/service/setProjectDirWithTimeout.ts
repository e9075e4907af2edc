import { setProjectDir } from "./fileSystemService";
import { ProjectOpenError } from "./projectOpenError";

const TIMEOUT_MS = 90_000;

/** A folder on a slow network may take very long to open; the host's call goes on when the wait ends. */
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
