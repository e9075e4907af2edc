/** The data type with which a drag carries a tab or a tab group. */
export const TAB_DRAG_MIME = "application/vantre-tab";

export interface TabDragPayload {
  id: string;
  type: "tab" | "group";
  sourcePaneId?: string;
}

export const carriesTab = ({ types }: DataTransfer): boolean => types.includes(TAB_DRAG_MIME);

export function readTabDragPayload(data: Pick<DataTransfer, "getData">): TabDragPayload | null {
  try {
    const { id, type, sourcePaneId } = JSON.parse(data.getData(TAB_DRAG_MIME));
    return typeof id === "string" && (type === "tab" || type === "group") ? { id, type, sourcePaneId } : null;
  } catch {
    return null;
  }
}

let inFlight: TabDragPayload | null = null;

/** The tab or group that is being dragged in this window. The browser only reveals a drag's data on the drop. */
export const inFlightTabDrag = (): TabDragPayload | null => inFlight;
export const setInFlightTabDrag = (payload: TabDragPayload | null): void => {
  inFlight = payload;
};
