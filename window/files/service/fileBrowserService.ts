import type { FileTreeNode } from "../../../contract";
import { LogCategory, logger } from "../../core";
import * as files from "./fileSystemService";
import { type ProjectOpenErrorCode, parseProjectOpenErrorCode } from "./projectOpenError";
import { setProjectDirWithTimeout } from "./setProjectDirWithTimeout";

/** The file browser's operations. They log what they do, and return errors instead of rejecting. */

type Failure = { success: false; error: string; errorCode?: ProjectOpenErrorCode };
export type TreeResult = { success: true; tree: FileTreeNode[] } | Failure;

const log = (template: string, ...args: unknown[]) =>
  logger.info(LogCategory.FILE_BROWSER, template, ...args);

async function attempt<Result extends object>(
  operation: () => Promise<boolean>,
  result: Result,
  refused: string,
  failed: string,
): Promise<({ success: true } & Result) | Failure> {
  try {
    if (await operation()) return { success: true, ...result };
    return { success: false, error: refused };
  } catch (error) {
    return { success: false, error: `${failed}: ${error}` };
  }
}

export function createFile(parentPath: string, name: string, content = "") {
  const filePath = parentPath + files.pathSep + name;
  log("Creating file: {}", filePath);
  return attempt(
    () => files.createFile(filePath, content),
    { filePath },
    `Failed to create file: ${filePath}`,
    "Error creating file",
  );
}

export function createFolder(parentPath: string, name: string) {
  const folderPath = parentPath + files.pathSep + name;
  log("Creating folder: {}", folderPath);
  return attempt(
    () => files.createFolder(folderPath),
    { folderPath },
    `Failed to create folder: ${folderPath}`,
    "Error creating folder",
  );
}

export function deleteNode(path: string, isDirectory: boolean) {
  log("Deleting: {}", path);
  return attempt(
    () => (isDirectory ? files.deleteFolder(path) : files.deleteFile(path)),
    {},
    `Failed to delete: ${path}`,
    "Error deleting node",
  );
}

export function renameNode(oldPath: string, newName: string) {
  const parent = oldPath.slice(0, Math.max(0, oldPath.lastIndexOf(files.pathSep)));
  const newPath = parent + files.pathSep + newName;
  log("Renaming {} to {}", oldPath, newPath);
  return attempt(
    () => files.renameNode(oldPath, newPath),
    { newPath },
    `Failed to rename: ${oldPath} to ${newPath}`,
    "Error renaming node",
  );
}

const inFlightRequests = new Map<string, Promise<TreeResult>>();

/** Makes the host open the folder, and reads its tree. Simultaneous calls for one folder share the result. */
export function fetchDirectoryTree(projectPath: string): Promise<TreeResult> {
  if (!projectPath) return Promise.resolve({ success: false, error: "No current path provided" });
  const running = inFlightRequests.get(projectPath);
  if (running) {
    log("Deduplicating fetch request for: {}", projectPath);
    return running;
  }
  log("Fetching directory tree for: {}", projectPath);
  const release = () => {
    if (inFlightRequests.get(projectPath) === request) inFlightRequests.delete(projectPath);
  };
  const request = openProjectTree(projectPath, release).finally(release);
  inFlightRequests.set(projectPath, request);
  return request;
}

const RETRY_DELAY_MS = 1000;

/** `release` allows a new fetch to start, because the result of a delayed read may be out of date. */
async function openProjectTree(path: string, release: () => void): Promise<TreeResult> {
  const readLater = async () => {
    release();
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    return files.readDirectory(path);
  };

  let tree: FileTreeNode[];
  try {
    await setProjectDirWithTimeout(path);
    tree = (await files.readDirectory(path)) ?? [];
    log("Directory tree fetched, entries: {}", tree.length);
  } catch (error) {
    return retryOpening(path, error, readLater);
  }
  if (tree.length > 0) {
    log("Triggering file-change event to refresh tokens");
    await files.forceRefreshTree(path);
    return { success: true, tree };
  }
  log("Empty tree returned, forcing refresh through main process");
  await files.forceRefreshTree(path);
  try {
    tree = (await readLater()) ?? [];
    log("Local retry, entries: {}", tree.length);
    return { success: true, tree };
  } catch (error) {
    logger.error(LogCategory.FILE_BROWSER, "Error on local retry: {}", error);
    return { success: false, error: `Retry failed: ${error}` };
  }
}

async function retryOpening(
  path: string,
  error: unknown,
  readLater: () => Promise<FileTreeNode[]>,
): Promise<TreeResult> {
  logger.error(LogCategory.FILE_BROWSER, "Error reading directory: {}", error);
  const errorCode = parseProjectOpenErrorCode(error);
  if (errorCode) return { success: false, error: `SetProjectDir failed: ${error}`, errorCode };

  log("Retrying with explicit setProjectDir");
  try {
    await setProjectDirWithTimeout(path);
  } catch (openError) {
    logger.error(LogCategory.FILE_BROWSER, "Error in setProjectDir: {}", openError);
    await files.forceRefreshTree(path);
    const code = parseProjectOpenErrorCode(openError);
    return {
      success: false,
      error: `SetProjectDir failed: ${openError}`,
      ...(code ? { errorCode: code } : {}),
    };
  }
  try {
    const tree = (await readLater()) ?? [];
    log("Retry after error, entries: {}", tree.length);
    if (tree.length === 0) {
      log("Still empty after retry, forcing refresh via main process");
      await files.forceRefreshTree(path);
    }
    return { success: true, tree };
  } catch (readError) {
    logger.error(LogCategory.FILE_BROWSER, "Error on retry after error: {}", readError);
    await files.forceRefreshTree(path);
    return { success: false, error: `Final retry failed: ${readError}` };
  }
}
