/*
 * Puts the running host together around a server that already listens. The ground is opened first,
 * then the window addresses and the content server, then the services that need both, and then the
 * window server that passes requests to their handlers. Only after that does the host announce its
 * address, deal with the start target, start the routines and open windows. Parts that must be
 * closed at the end are registered through `ending.before`.
 */
import { statSync } from "node:fs";
import type { Server } from "node:http";
import { join } from "node:path";
import { LogCategory } from "../contract";
import { createHandlers } from "./families";
import { announce, type OpenRequest } from "./instance";
import { openGround, PROGRAM } from "./openGround";
import { openServices } from "./openServices";
import type { Options } from "./options";
import { startContentServer } from "./server/contentServer";
import { createDispatch } from "./server/dispatch";
import { createWindowAddresses } from "./server/windowAddresses";
import { startWindowServer } from "./server/windowServer";
import { readStart } from "./startReads";
import type { Log } from "./storage/log";
import { realFolder } from "./storage/realFolder";
import type { EarlyWindow } from "./windows/earlyWindow";
import { prepareAppWindow } from "./windows/prepareAppWindow";
import { FIRST_WINDOW } from "./windows/windowProjects";

/** Opens all parts of the host, and serves Vantre's windows through `server`, which already listens on its port. */
export async function openHost(
  { dataDir, target, openWindow }: Options,
  server: Server,
  earlyWindow: EarlyWindow | null,
): Promise<void> {
  const ground = await openGround(dataDir);
  const { windows, settings, vault, seals, known, projects, log, media } = ground;
  const addresses = createWindowAddresses(server, earlyWindow);
  const address = addresses.whole;
  const content = await startContentServer(projects.opened);
  for (const opened of [address, content.address]) log.hide(opened);
  // A browser that fails to open ends in a printed message, so callers needn't wait for the
  // promise or catch its rejection.
  const show = (windowId: string) =>
    prepareAppWindow(addresses.forOnce(windowId), join(dataDir, "browser"), windowId)
      .then((open) => open())
      .catch(() =>
        console.error(
          "No window could be opened. Install Chromium or a browser of its kind, or open the address above.",
        ),
      );

  const { services, gateway } = await openServices(ground, {
    content,
    addresses,
    showWindow: async (id) => (openWindow ? show(id) : console.log(`Open: ${address}?window=${id}`)),
  });
  const { ending, routines, targets } = services;

  const hostKey = seals(realFolder(dataDir)).make("host", "");
  const windowServer = startWindowServer({
    server,
    addresses,
    hostKey,
    gateway,
    root: join(PROGRAM, "dist", "window"),
    windows,
    content,
    reportFailure: (error) => log.error(LogCategory.MAIN, "A page couldn't be served: {}", error),
    startReads: () => readStart({ ...ground, hasTarget: Boolean(target), settings, vault }),
    receive: createDispatch(
      createHandlers(services),
      (to, frame) => windows.answer(to, frame),
      (channel, error) => log.error(LogCategory.IPC, "{} failed: {}", channel, error),
    ),
    saveMedia: (project, ...file) => media.attach(known.at(project), ...file),
    open: async (request) => {
      // These two names hide the start options of the same name: each request says for itself what
      // to open and whether to show a window.
      const { target, openWindow } = JSON.parse(request) as OpenRequest;
      const windowId = await targets.open(target);
      if (windowId && openWindow) void show(windowId);
      return windowId ? `${address}?window=${windowId}` : address;
    },
  });

  windows.onWindowClosed(() => {
    if (!openWindow || !windows.areAllClosed()) return;
    // The condition is passed as a function, since a window may open again before the remaining
    // work is done.
    if (!settings.appBehavior().minimizeToTray) return void ending.whenDone(() => windows.areAllClosed());
    console.error("Every window is closed. Vantre goes on running; start it again to get a window back.");
  });
  // The window server has been started by now, so whoever reads the announced address finds it
  // served.
  ending.before(await announce(dataDir, { address, hostKey }));
  ending.before(windowServer.close);
  ending.before(content.close);
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
    process.on(signal, () => void ending.request(signal));
  keepRunningAfterErrors(log);

  // A folder is awaited, so it has been dealt with before the list of windows is read below. For a
  // missing path statSync throws, which rejects openHost.
  if (target && statSync(target).isDirectory()) await targets.startWith(target);
  else if (target) targets.openFile(target);
  routines.start(address);
  console.log(`Ready: ${address}`);
  // An empty list still opens FIRST_WINDOW. For a list of a, b and c, window a opens first, and b
  // and c follow once a main page is ready.
  if (openWindow) void showWindows(projects.windows());

  /**
   * Opens the first window, and the others once its page has loaded. Browsers fail if several start at once with the
   * same profile.
   */
  async function showWindows([first = FIRST_WINDOW, ...others]: string[]): Promise<void> {
    let hasCome = false;
    // Registered before the first window opens, so its page can't be missed. Calling `stop` keeps
    // a later page load from opening the others again.
    const stop = windows.onPageReady(({ role }) => {
      if (role !== "main") return;
      hasCome = true;
      stop();
      others.forEach(show);
    });
    // Without an early window, or if it can't become this one, the first window opens the usual
    // way.
    if (!(await earlyWindow?.becomes(first))) return show(first);
    await earlyWindow?.closed;
    // The window was closed before its page had loaded, so no page reports its end.
    if (!hasCome) windows.noteBrowserEnd(first);
  }
}

/** Logs uncaught errors instead of ending the host, since commands and agents may be running in it. */
function keepRunningAfterErrors(log: Log): void {
  // Writing to a closed terminal fails, which doesn't matter.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
  // Without a listener, Node would by default end the process on either event.
  for (const kind of ["uncaughtException", "unhandledRejection"] as const)
    process.on(kind, (error: unknown) => {
      log.error(LogCategory.MAIN, "Unexpected: {}", error);
      console.error(error);
    });
}
