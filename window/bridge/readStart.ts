import type { StartRecord } from "./socketTransport";

/** What the window starts with; null in a page that no host has served. The page itself holds no setting or key. */
export function readStart(): StartRecord | null {
  const inPage = document.getElementById("start")?.textContent;
  if (!inPage) return null;
  const start = JSON.parse(inPage) as Omit<StartRecord, "reads" | "hostKey">;
  return { ...start, ...askHost(start.role) };
}

/** Synchronous, because the stores are made of these while their modules load. */
export function askHost(role: StartRecord["role"]): Pick<StartRecord, "reads" | "hostKey"> {
  const request = new XMLHttpRequest();
  request.open("POST", `start?role=${role}`, false);
  request.send();
  // Another program can have the port by now; the page tells of this error as of a lost connection.
  if (request.status !== 200) throw new DOMException("The host has ended.", "NetworkError");
  return JSON.parse(request.responseText);
}
