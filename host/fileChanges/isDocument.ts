import { MADE_HERE, OWN_DOCUMENT, TEXT_DOCUMENT } from "../disk/documents";
import { findRoot } from "./repositories";

/**
 * Whether the file is a document, of which earlier versions are kept beside it. In a repository, texts are part of the
 * program, and the review is enough for them. `roots` is that of `findRoot`.
 */
export async function isDocument(filePath: string, roots?: Parameters<typeof findRoot>[1]): Promise<boolean> {
  if (filePath.includes(MADE_HERE)) return true;
  return OWN_DOCUMENT.test(filePath) && !(TEXT_DOCUMENT.test(filePath) && (await findRoot(filePath, roots)));
}
