/*
 * Maps the kinds of edges and the levels of nodes to CSS variables. Levels 0 to 2 have their own
 * colour, and any other gets "dagGray".
 */
import type { CodeMapEdge } from "../../../contract";

const colour = (token: string) => `var(--vantre-unifiedUi-${token})`;

export const EDGE_COLOURS: Record<CodeMapEdge["kind"], string> = {
  uses: colour("mutedText"),
  imports: colour("dagBlue"),
  calls: colour("dagGreen"),
  "uses-class": colour("dagYellow"),
};

export const levelColour = (level: number): string =>
  colour(["dagPurple", "dagBlue", "accent"][level] ?? "dagGray");
