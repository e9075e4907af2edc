import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { answerMcp } from "./mcp.mjs";

// The only folder that the app may write to. It stays through updates and an uninstall.
const dataDir = process.env.VANTRE_APP_DATA_DIR;
if (!dataDir) throw new Error("Set VANTRE_APP_DATA_DIR to a folder for the app's data.");
mkdirSync(dataDir, { recursive: true });
const notesFile = join(dataDir, "notes.json");

function readNotes() {
  try {
    return JSON.parse(readFileSync(notesFile, "utf8"));
  } catch (error) {
    // Until the first note is added there is no file, which counts as an empty list. Other errors,
    // such as broken JSON, go on to the caller, so that addNote can't replace a damaged file with
    // a single note.
    if (error.code === "ENOENT") return [];
    throw error;
  }
}

function addNote({ text }) {
  if (typeof text !== "string" || !text.trim()) throw new Error("A note needs a text.");
  // From this read to the rename nothing awaits, so no other request of this process can add a
  // note in between and have it lost.
  const notes = [...readNotes(), { text, at: Date.now() }];
  // Put in place whole, so that a crash can't leave half a file.
  writeFileSync(`${notesFile}.new`, JSON.stringify(notes));
  renameSync(`${notesFile}.new`, notesFile);
  return notes;
}

/** What the agent can do with the app. */
const tools = [
  { name: "list_notes", description: "Lists all notes.", inputSchema: { type: "object" }, run: readNotes },
  {
    name: "add_note",
    description: "Adds a note.",
    inputSchema: { type: "object", properties: { text: { type: "string" } }, required: ["text"] },
    run: addNote,
  },
];

createServer(async (request, response) => {
  const send = (status, body) =>
    response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
  try {
    switch (`${request.method} ${request.url.split("?")[0]}`) {
      case "GET /":
        response.setHeader("content-type", "text/html; charset=utf-8");
        return response.end(readFileSync(new URL("index.html", import.meta.url)));
      case "GET /api/notes":
        return send(200, readNotes());
      case "POST /api/notes":
        return send(200, addNote(await json(request)));
      case "POST /mcp": {
        const answer = await answerMcp(await json(request), tools);
        // A notification has no answer and gets 202 with an empty body, as
        // JSON.stringify(undefined) is undefined.
        return send(answer ? 200 : 202, answer);
      }
      case "GET /mcp":
        return send(405);
      default:
        return send(404, { error: "Not found" });
    }
  } catch (error) {
    console.error(error);
    send(500, { error: error.message });
  }
}).listen(Number(process.env.PORT ?? 3000), "127.0.0.1");
