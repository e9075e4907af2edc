import type { FileAttachment, SavedMedia } from "../../../contract";

/** The chat that an attachment belongs to, and the function that shows errors. */
export interface IngestionContext {
  /** the project's folder */
  currentPath: string;
  activeChatId: string;
  setUploadError(text: string): void;
  /** stores the files of chats in the host */
  media?: typeof window.hostAPI.media;
}

/** A file that is being attached. The window has its contents, its path on disk, or both. */
export interface FileSource {
  name: string;
  type: string;
  size: number;
  path: string | null;
  bytes?: Blob;
}

/** A file after it was stored. A very high picture is split into several. */
export type AttachedFile = FileAttachment & Pick<SavedMedia, "further">;
