/*
 * Keeps descriptions by node id in local state, filled from two sources: the events that the host
 * sends while a text is generated, and the final answer to the request. The hook returns only the
 * current node's entry, so a late result for another node is stored without being shown.
 */
import { useEffect, useRef, useState } from "react";
import { type CodeMapNode, SYNTHETIC_ID_PREFIX } from "../../../contract";

export interface Description {
  status: "generating" | "ready" | "failed";
  text: string;
}

/**
 * An empty text counts as a failure, which lets refused and rejected requests pass through here as
 * well.
 */
const finished = (text: string): Description => ({ status: text ? "ready" : "failed", text });

/** Requests a description from the host for a node that has none. Each description is requested only once. */
export function useDescription(node: CodeMapNode | undefined): Description | undefined {
  const [descriptions, setDescriptions] = useState<Record<string, Description>>({});
  const asked = useRef(new Set<string>());
  useEffect(
    () =>
      window.hostAPI?.onCodeMapNodeDescription((_event, { nodeId, text, done }) =>
        setDescriptions((all) => ({
          ...all,
          [nodeId]: done ? finished(text) : { status: "generating", text },
        })),
      ),
    [],
  );

  const nodeId = node && !node.description && !node.id.startsWith(SYNTHETIC_ID_PREFIX) ? node.id : null;
  useEffect(() => {
    if (!nodeId || asked.current.has(nodeId)) return;
    // Marked before the request starts, so coming back to the node doesn't ask again, even after a
    // failure.
    asked.current.add(nodeId);
    const keep = (description: Description) => setDescriptions((all) => ({ ...all, [nodeId]: description }));
    keep({ status: "generating", text: "" });
    window.hostAPI?.codeMapDescribeNode({ nodeId }).then(
      ({ ok, text }) => keep(finished(ok ? text : "")),
      () => keep(finished("")),
    );
  }, [nodeId]);
  return nodeId ? descriptions[nodeId] : undefined;
}
