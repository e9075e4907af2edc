import type { FileAttachment, SavedMedia } from "../../../contract";

/** Where an attachment goes, and who hears why it can't. */
export interface IngestionContext {
  /** the project's folder */
  currentPath: string;
  activeChatId: string;
  setUploadError(text: string): void;
  /** the host's store for what chats hold */
  media?: typeof window.hostAPI.media;
}

/** A file that is being attached. The window has its bytes, its place on the disk, or both. */
export interface FileSource {
  name: string;
  type: string;
  size: number;
  path: string | null;
  bytes?: Blob;
}

/** What became of one. A very high picture is several. */
export type AttachedFile = FileAttachment & Pick<SavedMedia, "further">;
