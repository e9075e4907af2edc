import { useEffect, useMemo, useState } from "react";
import type { FileMentionContext, FileTreeNode } from "../../../contract";
import { useCurrentProjectPath, useEnableMcpResourceMentions, useGlobalStore } from "../../core";
import { useFileBrowserStore } from "../../files";
import { findFileMentions } from "./fileMentions";
import { findMcpResources, type McpResource, useMcpResources } from "./mcpResources";

export type MentionItem =
  { type: "file"; data: FileMentionContext } | { type: "resource"; data: McpResource };

export interface MentionSection {
  id: "files" | "resources";
  items: MentionItem[];
}

/** The suggestions for the mention that is being typed, by kind. Without a query there are none. */
export function useUnifiedMentions(query: string | null): MentionSection[] {
  const files = useFileMentions(query);
  const resources = useMcpResources(useEnableMcpResourceMentions());
  return useMemo(() => {
    const sections: MentionSection[] = [
      { id: "files", items: files.map((data) => ({ type: "file", data })) },
      {
        id: "resources",
        items:
          query === null
            ? []
            : findMcpResources(resources, query).map((data) => ({ type: "resource", data })),
      },
    ];
    return sections.filter(({ items }) => items.length > 0);
  }, [files, resources, query]);
}

/** Returns the documents that the studio's agents have made. The project's tree leaves out their folder. */
async function listMadeDocuments(projectPath: string): Promise<FileTreeNode[]> {
  if (useGlobalStore.getState().workspaceMode !== "studio") return [];
  const { madeHere } = await window.hostAPI.studioListContext(projectPath);
  return madeHere.map(({ name, path }) => ({ name, path, is_directory: false, children: [] }));
}

const NO_FILES: FileMentionContext[] = [];
interface Found {
  /** the project's files and folders when they were searched */
  tree: FileTreeNode[] | null;
  query: string;
  files: FileMentionContext[];
}
const NOT_SEARCHED: Found = { tree: null, query: "", files: NO_FILES };

function useFileMentions(query: string | null): FileMentionContext[] {
  const projectPath = useCurrentProjectPath();
  const tree = useFileBrowserStore(({ directoryTree }) => (query === null ? null : directoryTree));
  const [found, setFound] = useState(NOT_SEARCHED);
  // What no file matches, none matches with more letters either: the user is writing on behind a mere "@".
  const isOver =
    query !== null &&
    found.tree === tree &&
    found.query !== "" &&
    found.files.length === 0 &&
    query.startsWith(found.query);
  useEffect(() => {
    if (isOver) return;
    if (query === null || !tree || !projectPath) return setFound(NOT_SEARCHED);
    let isLatest = true;
    void listMadeDocuments(projectPath)
      .catch(() => [])
      .then((made) => findFileMentions([...made, ...tree], projectPath, query))
      .then((files) => isLatest && setFound({ tree, query, files }));
    return () => {
      isLatest = false;
    };
  }, [query, tree, projectPath, isOver]);
  // The previous matches stay until the new ones are found. Behind a space, Enter may be meant for the message.
  return query === null || (query.includes(" ") && query !== found.query) ? NO_FILES : found.files;
}
