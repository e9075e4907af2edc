/**
 * Declares what is exchanged about a project's code map: requests with their answers, events, and
 * the records that both carry. It holds types, apart from one id prefix that exists at run time.
 * The request and event interfaces map a channel's name to a function signature, which gives both
 * ends the same arguments and result. Progress travels inside the status, which can be requested
 * and also arrives as an event. Nodes form a tree through their parent ids, while edges lie in a
 * separate list beside them.
 */
export type CodeMapPhase = "discovering" | "extracting" | "linking" | "clustering" | "curating" | "saving";

/**
 * The type doesn't tie `pauseReason` to `state`, so check for "paused" before reading the reason.
 */
export interface CodeMapBuild {
  state: "building" | "paused" | "failed" | "done";
  kind: "full" | "update";
  pauseReason?: "user" | "interrupted" | "budget";
  resumable: boolean;
  phase: CodeMapPhase;
  /**
   * Null has to be told apart from 0 here, as in the counts and the estimate below, so a
   * truthiness test would mix up the two.
   */
  fraction: number | null;
  /** files that are done */
  completed: number | null;
  total: number | null;
  etaSeconds: number | null;
  stalled: boolean;
  /** files that changed during the build are being read */
  catchingUp: boolean;
}

export interface CodeMapCurationFailure {
  kind: "auth" | "quota" | "other";
  provider: string;
  model: string;
}

export interface UnusableHelper {
  source: "naming_model" | "helper";
  reason:
    | "provider_not_found"
    | "model_not_found"
    | "api_key_removed"
    | "not_chat_model"
    | "signed_out"
    | "no_subscription"
    | "not_reachable"
    | "not_eligible";
  provider: string;
  model: string;
}

export interface CodeMapStatus {
  health: "empty" | "building" | "ready" | "degraded";
  healthReasonCode?: "rebuild_failed";
  /** when the map last changed */
  builtAtIso: string | null;
  /** the map's areas have names; without them it isn't drawn */
  curated: boolean;
  curationReason: "no_provider" | "budget_exhausted" | "failed" | null;
  curationFailure: CodeMapCurationFailure | null;
  /**
   * Null has two meanings by depth: the outer one says that naming wasn't skipped, the inner one
   * that it was skipped with no helper to report.
   */
  namingSkipped: { helper: UnusableHelper | null } | null;
  unnamedComponents: number;
  freshness: { stale: boolean; pendingComponents: number };
  build: CodeMapBuild | null;
  projectRoot?: string;
}

export interface CodeMapNode {
  id: string;
  label: string;
  /** 0 domains, 1 subsystems, 2 components, 3 files */
  level: number;
  kind: "area" | "file";
  parentId: string | null;
  /** absolute */
  filePath?: string;
  description?: string;
  memberFileCount: number;
}

export interface CodeMapEdge {
  source: string;
  target: string;
  kind: "calls" | "imports" | "uses-class" | "uses";
  weight: number;
}

export interface CodeMapEntry {
  /** "hull" is the focus itself, "focal" one of its members, "context" something outside that is connected to them */
  role: "hull" | "focal" | "context";
  node: CodeMapNode;
  /** how many members this entry stands for, since there was no room to show them */
  hiddenCount?: number;
  /**
   * Both coordinates may be missing, and 0 is a valid one, so test for undefined.
   */
  x?: number;
  y?: number;
  isPinned?: boolean;
}

export type CodeMapViewMode = "architecture" | "dataflow";

export interface CodeMapProjection {
  focusId: string | null;
  breadcrumb: { id: string; label: string }[];
  nodes: CodeMapEntry[];
  edges: CodeMapEdge[];
  selectedNodeId?: string;
}

/**
 * A place belongs to the pair of focus and node. The same node can lie elsewhere under another
 * focus, so storing by `nodeId` alone would mix up the views.
 */
export interface CodeMapPosition {
  focusId: string | null;
  nodeId: string;
  x: number;
  y: number;
}

export interface CodeMapGraph {
  nodes: CodeMapNode[];
  edges: CodeMapEdge[];
}

export interface CodeMapHit {
  node: CodeMapNode;
  definition?: { name: string; line: number };
}

export type CodeMapCode = "NO_PROJECT" | "DB_UNAVAILABLE" | "ALREADY_BUILDING" | "NOTHING_TO_RESUME";

export const SYNTHETIC_ID_PREFIX = "synthetic:";

/** Without `projectPath`, the request is about the caller's project. */
interface Project {
  projectPath?: string;
}
/**
 * Accepts an empty record but no fields. The plain type `{}` would let nearly any value through.
 */
type Nothing = Record<string, never>;

/**
 * Expected failures come back as a `code` in the answer. For a projection, check for that field
 * first, since the failing form has no nodes or edges.
 */
export interface CodeMapRequests {
  "code-map:project"(
    query: Project & { focusId?: string | null; viewMode?: CodeMapViewMode },
  ): CodeMapProjection | { code: CodeMapCode };
  "code-map:constellation"(query: Nothing): CodeMapGraph;
  "code-map:component-files"(query: { componentId: string }): CodeMapNode[];
  "code-map:component-graph"(query: { componentId: string }): CodeMapGraph;
  "code-map:changed-components"(query: Nothing): CodeMapNode[];
  "code-map:search"(query: { query: string; limit?: number }): CodeMapHit[];
  "code-map:save-positions"(change: { positions: CodeMapPosition[] }): void;
  "code-map:rebuild"(project: Project): { started: boolean; code?: CodeMapCode };
  "code-map:stop"(project: Project): { stopped: boolean; code?: CodeMapCode; message?: string };
  "code-map:resume"(project: Project): { started: boolean; code?: CodeMapCode };
  "code-map:status"(project: Project): CodeMapStatus | null;
  "code-map:export"(query: Nothing): CodeMapGraph;
  "code-map:can-curate"(query: Nothing): { available: boolean; unusableHelper: UnusableHelper | null };
  "code-map:describe-node"(query: { nodeId: string }): { ok: boolean; text: string };
}

export interface CodeMapEvents {
  "code-map:status-changed"(status: CodeMapStatus): void;
  "code-map:node-description"(description: { nodeId: string; text: string; done: boolean }): void;
}
