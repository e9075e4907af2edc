import { useEffect, useMemo, useState } from "react";
import type { FileMentionContext } from "../../../contract";
import { useCurrentProjectPath, useEnableMcpResourceMentions } from "../../core";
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

const NO_FILES: FileMentionContext[] = [];

function useFileMentions(query: string | null): FileMentionContext[] {
  const projectPath = useCurrentProjectPath();
  const tree = useFileBrowserStore(({ directoryTree }) => (query === null ? null : directoryTree));
  const [files, setFiles] = useState(NO_FILES);
  useEffect(() => {
    if (query === null || !tree || !projectPath) return setFiles(NO_FILES);
    let isLatest = true;
    // The previous matches stay until the new ones are found.
    void findFileMentions(tree, projectPath, query).then((found) => isLatest && setFiles(found));
    return () => {
      isLatest = false;
    };
  }, [query, tree, projectPath]);
  return query === null ? NO_FILES : files;
}
