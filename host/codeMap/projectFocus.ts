import {
  type CodeMapEntry,
  type CodeMapProjection,
  type CodeMapViewMode,
  SYNTHETIC_ID_PREFIX,
} from "../../contract";
import { LEVELS } from "./graph/mapData";
import type { MapView } from "./MapView";

// An area of the code map shows at most MOST_MEMBERS of its own nodes at a time, and MOST_CONTEXT nodes from outside
// the area. Vantre's window would take long to arrange more.
const MOST_MEMBERS = 50;
const MOST_CONTEXT = 8;

/**
 * The places to which the user has dragged nodes. A node can have another place in each area that shows it. So the
 * outer keys are the ids of areas ("" for the top level), and the inner keys are the ids of nodes.
 */
export type Positions = Record<string, Record<string, { x: number; y: number }> | undefined>;

interface Asked {
  focusId: string | null;
  mode: CodeMapViewMode;
  project: string;
  positions: Positions;
}

const pageId = (areaId: string | null, page: number) => `${SYNTHETIC_ID_PREFIX}${page}:${areaId ?? ""}`;

/**
 * The code map shows one area of a project at a time. Returns what the window needs to draw an area: its members, the
 * outside nodes that have the most links to them, and the links.
 */
export function projectFocus(view: MapView, asked: Asked): CodeMapProjection {
  const { areaId, page, selectedNodeId } = findFocus(view, asked.focusId);
  const focusId = page > 0 ? pageId(areaId, page) : areaId;
  const members = membersOf(view, areaId);
  const shown = members.slice(page * MOST_MEMBERS, (page + 1) * MOST_MEMBERS);
  const rest = members.slice((page + 1) * MOST_MEMBERS);
  const restId = pageId(areaId, page + 1);
  const way = view.wayTo(areaId);
  const outside = way.flatMap(
    (id) => view.members.get(view.parentOf(id))?.filter((other) => other !== id) ?? [],
  );

  const alone = (id: string): [string, string[]] => [id, [id]];
  const inner: [string, string[]][] = [...shown.map(alone), [restId, rest]];
  const edges = view.edgesAmong([...inner, ...outside.map(alone)], asked.mode, inner.length);
  const weights = new Map<string, number>();
  for (const { source, target, weight } of edges)
    for (const end of [source, target]) weights.set(end, (weights.get(end) ?? 0) + weight);
  const context = outside
    .filter((id) => weights.has(id))
    .sort((a, b) => (weights.get(b) ?? 0) - (weights.get(a) ?? 0))
    .slice(0, MOST_CONTEXT);

  const entry =
    (role: CodeMapEntry["role"]) =>
    (id: string): CodeMapEntry => ({ role, node: view.nodeOf(id, asked.project) });
  const nodes = [
    ...way.slice(-1).map(entry("hull")),
    ...shown.map(entry("focal")),
    ...context.map(entry("context")),
  ];
  if (rest.length > 0)
    nodes.push({
      role: "focal",
      hiddenCount: rest.length,
      node: {
        id: restId,
        label: `+${rest.length}`,
        kind: "area",
        level: LEVELS.component,
        parentId: areaId,
        memberFileCount: rest.reduce((sum, id) => sum + view.sizeOf(id), 0),
      },
    });
  const ids = new Set(nodes.map(({ node }) => node.id));
  const placed = asked.positions[focusId ?? ""];
  const breadcrumb = way.map((id) => ({ id, label: view.labelOf(id) }));
  if (focusId && page > 0)
    breadcrumb.push({
      id: focusId,
      label: `${page * MOST_MEMBERS + 1}–${page * MOST_MEMBERS + shown.length}`,
    });
  return {
    focusId,
    breadcrumb,
    nodes: nodes.map((one) =>
      placed?.[one.node.id] ? { ...one, ...placed[one.node.id], isPinned: true } : one,
    ),
    edges: edges.filter(({ source, target }) => ids.has(source) && ids.has(target)),
    ...(selectedNodeId ? { selectedNodeId } : {}),
  };
}

const membersOf = (view: MapView, areaId: string | null) =>
  (view.members.get(areaId) ?? []).toSorted((a, b) => view.sizeOf(b) - view.sizeOf(a));

/**
 * Finds the area to show for the id of a node. If the node is a file, this is the area that contains the file. If the
 * id is unknown, it's the top level. A large area is divided into pages, whose ids are made by `pageId`.
 */
function findFocus(
  view: MapView,
  id: string | null,
): { areaId: string | null; page: number; selectedNodeId?: string } {
  if (id && view.pathOf(id)) {
    const areaId = view.parentOf(id);
    return {
      areaId,
      page: Math.floor(membersOf(view, areaId).indexOf(id) / MOST_MEMBERS),
      selectedNodeId: id,
    };
  }
  const [, page = 0, named = id] =
    new RegExp(`^${SYNTHETIC_ID_PREFIX}(\\d+):(.*)$`, "s").exec(id ?? "") ?? [];
  if (named && !view.areas.has(named)) return { areaId: null, page: 0 };
  const areaId = named || null;
  return {
    areaId,
    page: Number(page) * MOST_MEMBERS < (view.members.get(areaId)?.length ?? 0) ? Number(page) : 0,
  };
}
