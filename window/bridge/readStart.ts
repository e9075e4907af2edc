import type { StartRecord } from "./socketTransport";

/** What the window starts with; null in a page that no host has served. The page itself holds no setting or key. */
export function readStart(): StartRecord | null {
  const inPage = document.getElementById("start")?.textContent;
  if (!inPage) return null;
  const start = JSON.parse(inPage) as Omit<StartRecord, "reads">;
  // Synchronous, because the stores are made of these while their modules load.
  const request = new XMLHttpRequest();
  request.open("POST", `start?role=${start.role}`, false);
  request.send();
  return { ...start, reads: JSON.parse(request.responseText) };
}
