/*
 * Serves pages that each pose one difficulty to whoever drives a browser: dialogs, frames,
 * dragging, late answers, endless loops. A request is matched first against the fixed pages in
 * `PAGES`, then against the few paths that need a status or header of their own, and last against
 * the root, which shows the sign-in or the orders by cookie. What happens on a page comes back as
 * a POST to `/tell` and lands in `told`, where the test reads it.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";

/** A small web app with a sign-in. Its pages `tell` the test what happens on them. */
export interface PracticeSite {
  /** on "localhost", which is another site than the window's */
  address: string;
  /**
   * The server goes on adding to this same array, so a test can wait for an entry. Each entry is a
   * request of its own, so two that are sent at nearly the same time may arrive in either order.
   */
  told: string[];
  stop(): void;
}

/**
 * Makes a phone lay the page out as wide as its screen. It is a constant so that
 * `WITHOUT_VIEWPORT` can cut exactly this text out again.
 */
const FITS_PHONES = '<meta name="viewport" content="width=device-width">';

/**
 * `tell` is defined before the body, because scripts in the body call it while the page still
 * loads. Its address is relative, so a frame from another host name reaches the same server too.
 * Without a margin, rows of 40 px put the fourth control of a page that starts with them between
 * 120 and 160 px from the top.
 */
const page = (
  title: string,
  body: string,
) => `<!doctype html><meta charset="utf-8">${FITS_PHONES}<title>${title}</title>
<link rel="icon" href="/icon.svg">
<style>body { margin: 0; font: 16px sans-serif } .rows > * { display: block; box-sizing: border-box; width: 240px; height: 40px }</style>
<script>const tell = (what) => fetch("/tell", { method: "POST", body: what })</script>${body}`;

const SIGN_IN = page(
  "Sign in",
  `<form method="post" action="/" class="rows"><input name="user" aria-label="User" autofocus>
  <input name="password" type="password" aria-label="Password"><button>Sign in</button></form>`,
);

/**
 * The order is built from events and not read from the fields, so a value that was set without its
 * event shows up as "undefined". With Tea typed and the second size chosen, the result is "Ordered
 * Large Tea for Ada": the option's value counts, not its label. The default of the submit is
 * prevented, or the page would load anew and lose the result.
 */
const orders = (user: string) =>
  page(
    `Orders of ${user}`,
    `<h1>Orders</h1><form><label>Product <input id="product"></label>
    <label>Size <select id="size"><option>Small<option value="Large">Large&nbsp;cup</select></label><button>Order</button></form><p id="result"></p>
    <script>
      const order = {};
      product.oninput = size.onchange = ({ target }) => (order[target.id] = target.value);
      document.forms[0].onsubmit = (event) => {
        event.preventDefault();
        result.textContent = "Ordered " + order.size + " " + order.product + " for ${user}";
        console.error("Stock is low");
      };
    </script>`,
  );

/**
 * Each control is 40 px high, so that a test finds it by its row. Like any page, it takes neither clicks nor the wheel
 * before its first picture is drawn, which it tells.
 */
const CONTROLS = page(
  "Controls",
  `<div class="rows"><input id="field" oninput="tell('text ' + value)" onpaste="tell('paste')">
  <select onchange="tell('chose ' + value)"><option>One<option>Two</select>
  <input type="file" onchange="files[0].text().then((text) => tell(files[0].name + ' ' + text))">
  <button onclick="tell('answer ' + prompt('Your name?'))">Ask</button>
  <button onclick="window.open('/popup')">Pop-up</button>
  <a href="/report">Report</a>
  <button onclick="for (;;);">Loop</button></div><div style="height: 3000px"></div>
  <script>
    onmessage = ({ data }) => tell(data);
    onscrollend = () => tell("scrolled " + scrollY);
    (onresize = () => tell("size " + innerWidth + "x" + innerHeight))();
    const isDark = matchMedia("(prefers-color-scheme: dark)");
    (isDark.onchange = () => tell("dark " + isDark.matches))();
    tell("hover " + matchMedia("(hover: hover)").matches + " " + /Headless/.test(navigator.userAgent));
    new PerformanceObserver(() => tell("drawn")).observe({ type: "paint", buffered: true });
  </script>`,
);

/** Rows of 40 px, like those of the controls. */
const FORM = page(
  "Form",
  `<a href="/inner" style="display: block; height: 40px">Inside</a>
  <form action="/sent" class="rows"><input required><input list="fruits" name="fruit"><button>Send</button></form>
  <datalist id="fruits"><option>Apple<option>Apricot<option>Banana</datalist>
  <script>onbeforeunload = (event) => document.forms[0].fruit.value && event.preventDefault()</script>`,
);

/** Only the first column takes a card, as its script allows it to be dropped there. */
const BOARD = page(
  "Board",
  `<style>li, section { width: 200px } section { min-height: 80px }</style>
  <ul><li draggable="true" id="card">Tea</li></ul><div draggable="true">Cake</div>
  <section aria-label="Done" id="done"></section><section aria-label="Later"><h2>Later</h2></section>
  <script>
    done.ondragover = (event) => event.preventDefault();
    done.ondrop = () => done.append(card);
  </script>`,
);

/** It follows the pointer itself, so that it works on phones too. */
const SEATS = page(
  "Seats",
  `<style>div { width: 200px; height: 60px }</style>
  <div style="cursor: grab" id="guest">Ada</div><h2>Seats</h2><div id="seat">Window</div>
  <p><span style="cursor: grab">⠿</span> Bob</p>
  <button onclick="help.showModal()">Help</button>
  <dialog id="help"><button onclick="help.close()">Got it</button></dialog>
  <script>
    guest.onpointerdown = (event) => guest.setPointerCapture(event.pointerId);
    guest.onpointerup = ({ x, y }) =>
      document.elementsFromPoint(x, y).includes(seat) && seat.after(guest);
  </script>`,
);

/** Nothing here is marked as a control. */
const UNMARKED = page(
  "Hall",
  `<div onclick="book()">Book the hall</div><i style="cursor: pointer" title="Close">\ue5cd</i>
  <table onclick="event.target.matches('td') && event.target.parentNode.remove()"><tr><td>Ada</td><td>✕</td></tr><tr><td>Bob</td><td>✕</td></tr></table>
  <input type="date" aria-label="Day" onchange="tell('day ' + value)"><input type="range" aria-label="Loudness"><div contenteditable aria-label="Letter">Dear </div><a href="#top">Up</a>
  <script>
    let booked = 0;
    const book = () => {
      const news = new Text("Booking");
      document.body.append(news);
      setTimeout(() => (news.data = "Booked " + ++booked), 250);
    };
  </script>`,
);

/** Its clock never stands still, and the answer to a click comes later. */
const CLOCK = page(
  "Clock",
  `<p id="clock"></p><button onclick="setTimeout(() => document.body.append('Fetched'), 600)">Fetch</button>
  <form><label>Mail <input type="email" required></label><button>Send</button></form>
  <script>
    let ticks = 0;
    setInterval(() => (clock.textContent = "Tick " + ++ticks), 600);
  </script>`,
);

/**
 * A phone lays out a page without the viewport line wider than its screen and shrinks it, so
 * places on the screen and on the page differ. The button at 700 px lies beyond a phone's own
 * width, and the touch tells the width that the page believes in.
 */
const WITHOUT_VIEWPORT = page(
  "Wide",
  `<button onclick="tell('tapped')" style="position: absolute; left: 700px; top: 300px">Far</button>
  <script>addEventListener("touchend", () => tell("touched " + innerWidth))</script>`,
).replace(FITS_PHONES, "");

const PAGES: Record<string, (port: number) => string> = {
  "/board": () => BOARD,
  "/seats": () => SEATS,
  "/unmarked": () => UNMARKED,
  "/clock": () => CLOCK,
  "/wide": () => WITHOUT_VIEWPORT,
  "/controls": () => CONTROLS,
  "/form": () => FORM,
  "/popup": () =>
    page(
      "Pop-up",
      `<button autofocus onclick="opener.postMessage('from the pop-up'); window.close()">Allow</button>`,
    ),
  "/frames": (port) =>
    page(
      "Frames",
      `<div style="position: relative"><button>Hidden</button><div id="veil" style="position: absolute; inset: 0"></div></div>
      <div style="height: 2000px"></div><iframe src="/inner?near"></iframe><iframe src="http://127.0.0.1:${port}/inner?far"></iframe>`,
    ),
  "/inner": () =>
    page("Inner", `<p>Framed</p><button onclick="tell('clicked ' + location.search)">Inside</button>`),
  "/unsaved": () =>
    page(
      "Unsaved",
      `<button>Edit</button><script>onbeforeunload = (event) => event.preventDefault()</script>`,
    ),
  "/stuck": () => page("Stuck", "<script>for (;;);</script>"),
  "/moving": () =>
    page(
      "Moving",
      `<h1 style="animation: turn 2s linear infinite">Round</h1><style>@keyframes turn { to { rotate: 1turn } }</style>`,
    ),
  "/text": () =>
    page(
      "Text",
      `<input autofocus style="caret-color: transparent; width: 90%"><p>${"Words and more words. ".repeat(900)}`,
    ),
};

export async function startPracticeSite(): Promise<PracticeSite> {
  const told: string[] = [];
  // A failed answer, such as one whose request broke off, closes the connection. Otherwise the
  // rejection would go unhandled and the browser would wait on.
  const server = createServer(
    (request, response) => void serve(request, response).catch(() => response.destroy()),
  );
  // Port 0 lets the system choose a free one, so several sites can run side by side. The port can
  // be read only after this wait.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const { port } = server.address() as AddressInfo;

  async function serve(request: IncomingMessage, response: ServerResponse) {
    // The query is cut off, so `/inner?near` and `/inner?far` get the same page, whose script
    // still tells them apart by `location.search`.
    const path = (request.url ?? "").split("?")[0];
    const body = await text(request);
    // A route's own headers come last and win over the defaults, as the icon's content type does.
    const answer = (status: number, content = "", headers = {}) =>
      response
        .writeHead(status, {
          "content-type": "text/html",
          "x-frame-options": path === "/inner" ? "" : "DENY",
          ...headers,
        })
        .end(content);
    if (path in PAGES) return answer(200, PAGES[path](port));
    // `push` returns the new length, which is never 0, so the empty answer always follows.
    if (path === "/tell") return told.push(body) && answer(204);
    if (path === "/icon.svg")
      return answer(
        200,
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="teal"/></svg>',
        {
          "content-type": "image/svg+xml",
        },
      );
    // As an attachment it is downloaded, and the page with the link stays.
    if (path === "/report")
      return answer(200, "1,2", { "content-disposition": 'attachment; filename="report.csv"' });
    // The header is compared whole. Without it, or with a wrong one, the 401 and its Basic
    // challenge make the browser ask for a name and password.
    if (path === "/locked")
      return request.headers.authorization === `Basic ${btoa("ada:lace")}`
        ? answer(200, page("Unlocked", ""))
        : answer(401, "Locked", { "www-authenticate": 'Basic realm="Staff"' });
    // From here on the path is the root, for which both the form's POST and plain visits come.
    if (path !== "/") return answer(404, page("Not found", "No such page"));
    // The form arrives as one encoded string in the order of its fields. %C3%A9 is é in UTF-8, so
    // signing in works only if the accented letter was typed correctly. The 303 has the browser
    // fetch the root with GET, now with the cookie, so that a reload doesn't send the form again.
    if (body === "user=Ad%C3%A9&password=lace")
      return answer(303, "", { "set-cookie": "user=Ada; HttpOnly", location: "/" });
    // A wrong sign-in ends here as well and just gets the form again, with status 200.
    return answer(200, request.headers.cookie?.includes("user=Ada") ? orders("Ada") : SIGN_IN);
  }

  return {
    address: `http://localhost:${port}`,
    told,
    // `close` only refuses new connections, and those that a browser keeps open would hold the
    // server up, so they are cut.
    stop: () => server.close().closeAllConnections(),
  };
}
